/*
 * Opens and closes pages by fading their groups and passing the player's input on. Opening takes
 * the input, which normally hides the page before; closing reopens that page through GiveInputBack
 * and then hides this one. The overview wraps both steps: it registers the HUD as a pauser,
 * silences the captions, hides the crosshair and frees the cursor, and undoes this on closing.
 */
#include "halvorn/hud/MenuPageSwitcher.h"

#include "engine/base/Language.h"
#include "engine/base/Time.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/CrosshairOverlay.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/util/TextFormat.h"

namespace halvorn {

void MenuPageSwitcher::Open() {
  Fade(1);
  TakeInput();
  // Also set when a page on top closes and gives the input back; HudManager ignores Pause for 0.4
  // seconds from here.
  openTime = Time::unscaledTime;
  if (root) root->SetActive(true);
}

// The overview doesn't override this, so its pauser stays registered while another page covers it.
void MenuPageSwitcher::Hide() {
  Fade(0);
  if (root) root->SetActive(false);
}

void MenuPageSwitcher::Close() {
  GiveInputBack();
  // The page that comes back doesn't hide this one, since TakeInput returns early while input is
  // given back.
  Hide();
}

void MenuPageSwitcher::Fade(float alpha) {
  // A fade still running towards the old alpha would work against the new one.
  for (const RoutineHandle& fade : fades_) Behaviour::StopCoroutine(fade);
  fades_.clear();
  for (const Ref<CanvasGroup>& element : elements)
    fades_.push_back(MenuPage::FadeGroup(owner, element, alpha));
}

// ---- The overview ------------------------------------------------------------------------------

void PausePageSwitcher::Open() {
  MenuPageSwitcher::Open();
  const auto hud = HudManager::Instance();
  hud->pauseOverlayOpen = true;
  if (const auto pause = PauseController::Instance()) pause->AddPauser(hud);
  HideCrosshair(true);
  FirstEncounterTracker::SetSilence(hud, true);
  InputManager::UpdateCursorLock(false);
  const auto level = LevelManager::Instance();
  if (hud->levelTimeText && level)
    hud->levelTimeText->text = Format(Localizer::Translate("Time: {0}", kHudTexts),
                                      TextFormat::FormatMinutesSeconds(level->levelTime));
}

void PausePageSwitcher::Close() {
  const auto hud = HudManager::Instance();
  if (const auto pause = PauseController::Instance()) pause->RemovePauser(hud);
  HideCrosshair(false);
  FirstEncounterTracker::SetSilence(hud, false);
  hud->pauseOverlayOpen = false;
  MenuPageSwitcher::Close();
  const auto player = PlayerCharacter::Instance();
  if (!MenuPage::IsAtRoot()) return;
  if (player) player->SetMenuOpen(false);
  InputManager::UpdateCursorLock(true);
}

void PausePageSwitcher::HideCrosshair(bool hidden) {
  const auto player = PlayerCharacter::Instance();
  if (player && player->crosshair) player->crosshair->crosshairHidden = hidden;
}

}  // namespace halvorn

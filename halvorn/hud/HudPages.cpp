// What the player's keys open and close over the play: the overview, the equipment, the menu.

#include "engine/base/Language.h"
#include "engine/base/Time.h"
#include "engine/input/InputPlayer.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/hud/map/MapViewCamera.h"
#include "halvorn/lighting/screen/PostProcessFeedbackDriver.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/kit/ScrollMenuScreen.h"
#include "halvorn/menus/pages/GridScreenBuilder.h"
#include "halvorn/menus/pages/MenuScreenSet.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/station/BaseSceneSwitchboard.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/devices/ScriptedSequenceController.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

using enum InputActionId;

static bool IsLoading() {
  const auto loader = SceneLoader::Instance();
  return loader && loader->isLoading;
}

/// Shop, kits, the end of a run and the like: none of the HUD's own pages, nor the menu.
static bool IsUnderOtherPage(const HudManager& hud) {
  if (hud.blockingPage && hud.blockingPage->IsCurrent()) return true;
  return IMenuPage::Current() && !hud.hudPage.IsCurrent() && !hud.pausePage.IsCurrent() &&
         !ScrollMenuScreen::IsOpen() && !MenuScreenSet::IsMenuOpen();
}

bool HudManager::IsInputBlocked() {
  const auto hud = Instance();
  return !LevelManager::Instance() || IsLoading() || InputManager::IsConsoleOpen() ||
         PostProcessFeedbackDriver::IsTransitioning() ||
         FirstEncounterTracker::IsCaptionPausing() || (hud && IsUnderOtherPage(*hud));
}

/// What is open can be closed, whatever has happened in the level meanwhile. Whether the press is
/// used up.
static bool CloseOverview(HudManager& hud) {
  if (!hud.pausePage.IsCurrent() || MenuScreenSet::IsMenuOpen() || IsLoading()) return false;
  if (InputManager::IsConsoleOpen()) return false;
  const bool goesBack = InputManager::GetButtonDown(Back);
  if (!goesBack && !InputManager::GetButtonDown(Overview)) return false;
  SoundEventManager::PostEvent("Overview_Close");
  hud.pausePage.Close();
  hud.pauseGroup->blocksRaycasts = false;
  if (goesBack) InputManager::BlockInputFor(0.1f);  // a controller's press would dash, too
  WorldItem::ExplainAll(WorldItemKind::Illusion);   // the map that he has looked at was dark
  return true;
}

void HudManager::HandleInput() {
  if (CloseOverview(*this) || IsInputBlocked() || TogglePauseOverlay() || ToggleScrollMenu())
    return;
  if (MenuScreenSet::IsMenuOpen()) {
    if (!IMenuPage::Current()->IsSelectionLocked() && InputManager::GetButtonDown(Back))
      MenuScreenSet::BackCurrent();
    return;
  }
  const auto menu = MenuScreenSet::Instance();
  // Whose controller is gone, perhaps since its battery is empty, can't defend himself.
  const bool isHelpless =
      currentLayout_ == &joystickLayout && !InputManager::Player()->LastActiveController();
  constexpr float kPause = 0.4f;  // seconds; who presses twice wants to be out of what was open
  const bool asks = InputManager::GetButtonDown(Pause) &&
                    (hudPage.openTime < 0 || Time::unscaledTime > hudPage.openTime + kPause);
  if (menu && hudPage.IsCurrent() && (isHelpless || asks) && !MenuScreenSet::IsGameplayBlocked())
    menu->OpenPage();
}

// ---- The overview ------------------------------------------------------------------------------

/// At the base there is nothing to look over until the lift has brought him to a level.
static bool HasLevel() {
  const auto base = BaseSceneSwitchboard::Instance();
  return !RunMapManager::Instance() ||
         (LevelManager::Instance()->levelChoice && (!base || base->HasCome()));
}

bool HudManager::TogglePauseOverlay() {
  if (!hudPage.IsCurrent() || !CanTogglePauseOverlay() || !HasLevel()) return false;
  if (!InputManager::GetButtonDown(Overview)) return false;
  SetMenuInputBlocking();
  return true;
}

bool HudManager::CanTogglePauseOverlay() {
  const auto flow = RunFlowController::Instance();
  const auto player = PlayerCharacter::Instance();
  return !LevelManager::Instance()->levelCleared && !(flow && flow->IsActive()) && player &&
         !player->IsDead() && !player->viewLocked && !MenuScreenSet::IsMenuOpen() && !IsLoading();
}

void HudManager::SetMenuInputBlocking() {
  if (PresentationSequencer::IsTeaching()) FirstEncounterTracker::MarkSeen("Overview");
  const auto player = PlayerCharacter::Instance();
  if (hudPage.IsCurrent() && player) player->SetMenuOpen(true);
  SoundEventManager::PostEvent("Overview_Open");
  pausePage.Open();
  InputManager::BlockInputFor(0);  // whoever runs on takes no step through its entries
  pauseGroup->blocksRaycasts = true;
  if (pauseInfoGrid) pauseInfoGrid->Build();
  if (counterLabel && player)
    counterLabel->text =
        Format(Localizer::Translate("Keys: {0}", kHudTexts), player->flaggedItemCount);
  if (const auto map = MapViewCamera::Instance()) map->ClearPicked();
}

// ---- What he carries ---------------------------------------------------------------------------

bool HudManager::ToggleScrollMenu() {
  const auto screen = ScrollMenuScreen::Instance();
  if (!screen || !CanToggleScrollMenu() || !InputManager::GetButtonDown(Equipment)) return false;
  if (!ScrollMenuScreen::IsOpen()) {
    screen->OpenPage();
    return true;
  }
  for (const InputActionId own : {Confirm, NavigateUp, NavigateDown, NavigateLeft, NavigateRight})
    if (InputManager::GetButtonDown(own)) return false;
  screen->Back();
  return true;
}

bool HudManager::CanToggleScrollMenu() const {
  if (!CanTogglePauseOverlay() || pauseOverlayOpen) return false;
  constexpr double kAfterTerminal = 0.5;  // seconds; its signs are entered with the same buttons
  const bool isAtTerminal =
      Time::unscaledTime - ScriptedSequenceController::LastEngageTime() < kAfterTerminal;
  return PlayerCharacter::Instance()->runMode && !isAtTerminal;
}

}  // namespace halvorn

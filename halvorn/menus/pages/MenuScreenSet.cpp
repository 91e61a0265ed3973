#include "halvorn/menus/pages/MenuScreenSet.h"

#include "engine/graphics/picture/PostProcess.h"
#include "engine/scene/Describe.h"
#include "engine/services/FeedbackForm.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/lighting/screen/PostProcessFeedbackDriver.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/LevelManager.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(MenuScreenSet, FIELDS(giveUpRow), CALLS(BackCurrent, SetMenuInputBlocking, GiveUp, Quit))

constexpr float kBlurred = 30, kSharp = 1;  ///< millimetres of focal length
constexpr float kDarkened = -0.45f;         ///< added to the picture's gain

static Static<bool> areEffectsOn;

bool MenuScreenSet::IsGameplayBlocked() {
  const auto form = FeedbackForm::Instance();
  const auto player = PlayerCharacter::Instance();
  const auto flow = RunFlowController::Instance();
  return InputManager::IsConsoleOpen() || (form && form->IsShown()) ||
         (player && (player->IsDead() || player->cameraDetached)) ||
         PostProcessFeedbackDriver::IsTransitioning() || FirstEncounterTracker::PanelState() ||
         (flow && flow->IsBrowsing());
}

void MenuScreenSet::BackCurrent() {
  if (const auto page = IMenuPage::Current()) page->Back();
}

void MenuScreenSet::SetMenuInputBlocking() { HudManager::Instance()->SetMenuInputBlocking(); }

void MenuScreenSet::Open() {
  isOpen_ = true;
  const auto player = PlayerCharacter::Instance();
  if (giveUpRow) giveUpRow->SetActive(player && player->runMode && LevelManager::CanAct());
  SingletonPage::Open();
  if (const auto captions = FirstEncounterTracker::Instance()) captions->suspended = true;
  EffectsOn();
}

void MenuScreenSet::Close() {
  isOpen_ = false;
  SingletonPage::Close();
  if (const auto captions = FirstEncounterTracker::Instance()) captions->suspended = false;
  EffectsOff();
}

void MenuScreenSet::GiveUp() {
  BackCurrent();
  Back();
  PlayerCharacter::Instance()->damageHandler->EndRunWithoutDeath();
}

void MenuScreenSet::Quit() { CheatCommands::Quit(); }

// ---- The picture behind it ---------------------------------------------------------------------

static void FadePicture(float focalLength, float gain) {
  const Ref<PostProcessVolume> volume = PostProcessFeedbackDriver::FeedbackVolume();
  if (!volume) return;
  TweenUtility::FadePostEffectA(volume, MenuPage::TweenTime, focalLength);
  TweenUtility::FadePostEffectB(volume, MenuPage::TweenTime, gain);
}

void MenuScreenSet::EffectsOn() {
  if (!std::exchange(*areEffectsOn, true)) FadePicture(kBlurred, kDarkened);
}
void MenuScreenSet::EffectsOff() {
  if (std::exchange(*areEffectsOn, false)) FadePicture(kSharp, 0);
}

}  // namespace halvorn

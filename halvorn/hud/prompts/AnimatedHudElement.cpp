/*
 * Takes the player back from the start of a level to the seat, in stages that Update drives. A
 * prompt that has filled calls Use, which takes his controls away and goes from Waiting to
 * Approaching. Update then lets focusDuration pass, darkens the picture and calls Sit, which
 * returns to the base and goes on to Sitting. When the animation there is nearly over, Update goes
 * back to Waiting and Finish gives the controls back.
 */
#include "halvorn/hud/prompts/AnimatedHudElement.h"

#include "engine/animation/Animator.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/panels/CanvasGroupFader.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/menus/kit/KitReturn.h"
#include "halvorn/menus/station/PlayerDockStation.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonInputHandler.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PopupRequestQueue.h"

namespace halvorn {

DESCRIBE(AnimatedHudElement,
         FIELDS(target, animator, revealObject, focusTarget, focusPreset, seatTarget, seatPreset,
                cameraOffset, resetTransform, focusDuration, fadeDuration, holdDuration),
         CALLS(ShowPrompt, Withdraw, Use, Finish))

void AnimatedHudElement::Start() {
  // CanGoBack asks for Stage::Waiting, so the condition no longer holds once Use has begun.
  if (const auto probe = GetComponent<AimProbe>())
    probe->condition = Bind<&AnimatedHudElement::CanGoBack>(this);
}

/// He is in play, but has not walked out yet. Before a single level the counter is closed.
bool AnimatedHudElement::CanGoBack() {
  const auto player = PlayerCharacter::Instance();
  const auto level = LevelManager::Instance();
  return stage_ == Stage::Waiting && player && player->runMode && !player->outOfPlay && level &&
         level->gameplayActive && !level->timeRunning &&
         (KitReturn::IsPossible() || !PopupRequestQueue::Exists());
}

void AnimatedHudElement::ShowPrompt() {
  // A prompt that already stands keeps its text and its progress, so this may be called again
  // while it is up.
  if (HasText()) return;
  const Ref<NoticeFader> prompt = ShowHoldPrompt();
  prompt->SetText(Localizer::Translate(
      KitReturn::IsPossible() ? "Choose another kit" : "Back to the shop", kHudTexts));
  prompt->SetAction(Bind<&AnimatedHudElement::Use>(this));
}

void AnimatedHudElement::Use() {
  if (stage_ != Stage::Waiting) return;
  HidePrompt();
  const auto player = PlayerCharacter::Instance();
  player->UnlockControl();  // the prompt's own, which would bring his weapons back later
  player->inputHandler->inputAllowed = false;
  player->motor->gravityOff = true;
  player->DisableWeapons();
  player->SetViewLocked(true);
  player->FocusOnTarget(focusDuration, focusTarget, focusPreset);
  player->cameraRig->positionOffset = cameraOffset;  // until another takes his place
  player->cameraRig->Refresh();
  // With a focusDuration of 1 the HUD gets 0.85 s; a duration under 0.15 gives 0 and no negative
  // time.
  HudManager::Instance()->HideHud(Mathf::Max(focusDuration - 0.15f, 0.0f));
  stage_ = Stage::Approaching;
  startTime_ = Time::time;
}

void AnimatedHudElement::Update() {
  if (target) target->hidden = !CanGoBack() || !KitReturn::IsPossible();
  if (stage_ == Stage::Waiting) return;
  const auto fader = HudManager::Instance()->screenFader;
  // Comes before both stages, so the way back can end in either, and the darkness is lifted only
  // if it was put there.
  if (SaveManager::Run().runOver) {  // he has given up on the way
    if (std::exchange(isDark_, false)) fader->BeginFade();
    stage_ = Stage::Waiting;
    return;
  }
  if (stage_ == Stage::Sitting) {
    if (std::exchange(isDark_, false)) fader->BeginFade();
    PlayerCharacter::Instance()->TeleportToTransform(seatTarget, seatPreset);
    // Without an animator this stage lasts a single frame; with one he is set on the seat again in
    // each frame until nine tenths of its state have played.
    if (animator && animator->GetCurrentState().normalizedTime <= 0.9f) return;
    stage_ = Stage::Waiting;
    return Finish();
  }
  const float elapsed = Time::time - startTime_;
  if (elapsed <= focusDuration) return;
  // Asked before the fade: with the defaults the picture begins to darken after 1 s, and Sit
  // follows at 1.7 s. A frame long enough to skip that span leaves isDark_ false, and then nothing
  // has to be lifted.
  if (elapsed >= focusDuration + fadeDuration + holdDuration) return Sit();
  if (!std::exchange(isDark_, true)) fader->FadeIn(fadeDuration);
  PlayerCharacter::Instance()->TeleportToTransform(focusTarget, focusPreset);
}

void AnimatedHudElement::Sit() {
  stage_ = Stage::Sitting;
  if (animator) {
    animator->SetBool("Seated", false);
    animator->SetBool("Entering", false);
  }
  PlayerDockStation::Instance()->ReturnToBase();
  const auto player = PlayerCharacter::Instance();  // a new one
  // Use took the input from the player before him, so it has to be taken again here.
  player->inputHandler->inputAllowed = false;
  player->TeleportToTransform(seatTarget, seatPreset);
  if (resetTransform) resetTransform->SetLocalRotation(Quaternion::Identity);
  if (const auto music = AudioStateController::Instance()) music->StopAndPause();
  HudManager::Instance()->HideHud(0.01f);
  PlayerDockStation::Instance()->SetScreenVisible(true);
}

void AnimatedHudElement::Finish() {
  const auto player = PlayerCharacter::Instance();
  player->inputHandler->inputAllowed = true;
  player->motor->gravityOff = false;
  if (revealObject) revealObject->SetActive(true);
  HudManager::Instance()->ShowHud(0.15f);
}

}  // namespace halvorn

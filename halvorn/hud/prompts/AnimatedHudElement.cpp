#include "halvorn/hud/prompts/AnimatedHudElement.h"

#include "engine/animation/Animator.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/panels/CanvasGroupFader.h"
#include "halvorn/menus/station/PlayerDockStation.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonInputHandler.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/choice/ItemPoolManager.h"

namespace halvorn {

DESCRIBE(AnimatedHudElement,
         FIELDS(animator, revealObject, focusTarget, focusPreset, seatTarget, seatPreset,
                cameraOffset, resetTransform, focusDuration, fadeDuration, holdDuration),
         CALLS(Use, Finish))

void AnimatedHudElement::Start() {
  const Ref<NoticeFader> prompt = ShowHoldPrompt();
  prompt->SetText(Localizer::Translate("Sit down", "Hud"));
  prompt->SetAction(Bind<&AnimatedHudElement::Use>(this));
}

void AnimatedHudElement::Use() {
  if (stage_ != Stage::Waiting) return;
  ItemPoolManager::BuildOwnedRecords();
  HidePrompt();
  const auto player = PlayerCharacter::Instance();
  player->inputHandler->inputAllowed = false;
  player->motor->gravityOff = true;
  player->DisableWeapons();
  player->FocusOnTarget(focusDuration, focusTarget, focusPreset);
  HudManager::Instance()->HidePanelB(Mathf::Max(focusDuration - 0.15f, 0.0f));
  stage_ = Stage::Approaching;
  startTime_ = Time::time;
}

void AnimatedHudElement::Update() {
  if (stage_ == Stage::Waiting) return;
  const auto fader = HudManager::Instance()->screenFader;
  if (stage_ == Stage::Sitting) {
    if (std::exchange(isDark_, false)) fader->BeginFade();
    Place(seatTarget, seatPreset);
    if (animator && animator->GetCurrentState().normalizedTime <= 0.9f) return;
    stage_ = Stage::Waiting;
    return Finish();
  }
  const float elapsed = Time::time - startTime_;
  if (elapsed <= focusDuration) return;
  if (elapsed >= focusDuration + fadeDuration + holdDuration) return Sit();
  if (!std::exchange(isDark_, true)) fader->FadeIn(fadeDuration);
  Place(focusTarget, focusPreset);
}

void AnimatedHudElement::Place(Ref<Transform> target, Ref<Transform> look) {
  const auto player = PlayerCharacter::Instance();
  player->TeleportToTransform(target, look);
  player->cameraRig->transform->SetLocalPosition(cameraOffset);
}

void AnimatedHudElement::Sit() {
  stage_ = Stage::Sitting;
  if (animator) {
    animator->SetBool("Seated", false);
    animator->SetBool("Entering", false);
  }
  Place(seatTarget, seatPreset);
  const auto player = PlayerCharacter::Instance();
  player->SetupForMode(false, true);
  player->DisableWeapons();
  if (resetTransform) resetTransform->SetLocalRotation(Quaternion::Identity);
  if (const auto music = AudioStateController::Instance()) music->StopAndPause();
  HudManager::Instance()->HidePanelB(0.01f);
  PlayerDockStation::Instance()->SetScreenVisible(true);
}

void AnimatedHudElement::Finish() {
  const auto player = PlayerCharacter::Instance();
  player->inputHandler->inputAllowed = true;
  player->motor->gravityOff = false;
  if (revealObject) revealObject->SetActive(true);
  HudManager::Instance()->ShowPanelB(0.15f);
}

}  // namespace halvorn

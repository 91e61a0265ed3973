// What holds the player, his eye, and what others notice of him.

#include <algorithm>
#include <utility>

#include "engine/base/Time.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/effects/NoiseRings.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/player/eye/CrosshairOverlay.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

// ---- What holds him ----------------------------------------------------------------------------

/// Everything that holds him counts by itself: he is free when the last of them lets go.
void PlayerCharacter::RefreshControl() {
  // Nothing calls this by itself when a flag changes, so whoever writes one must call it. Letting
  // go of one hold leaves the others: if he is unlocked while a menu is open, he still gets no
  // input until it closes.
  const bool hasHisEye = !suspended_ && !cameraDetached;
  const auto loader = SceneLoader::Instance();
  const bool sees = !loader || !loader->HidesAll();  // or he would run into what he can't see yet
  const bool canLook = hasHisEye && sees && !menuOpen_ && !viewHeld_;
  // Whoever is only held, as a level ends, falls on or hangs there with it.
  cameraRig->resting = cameraDetached || (suspended_ && IsDead());
  cameraRig->inputLocked = !canLook;
  // Stricter than looking. With controlLocked_ alone he can still turn his eye but not act, while
  // a menu, a held view or suspension takes both.
  hub->InputAllowed.Set(canLook && !controlLocked_ && !motor->held && !IsDead());
}

void PlayerCharacter::LockControl() {
  // Locks aren't counted: a second one does nothing, and a single UnlockControl ends them.
  if (std::exchange(controlLocked_, true)) return;
  motor->SetProfileActive(PlayerState::kLocked, true);
  HaltMotion();
  RefreshControl();
  // Weapons that were disabled before stay somebody else's business. The flag remains false, so
  // UnlockControl won't enable them.
  if (weaponsDisabled) return;
  DisableWeapons();
  weaponsDisabledByLock_ = true;
}

void PlayerCharacter::UnlockControl() {
  if (!std::exchange(controlLocked_, false)) return;
  motor->SetProfileActive(PlayerState::kLocked, false);
  RefreshControl();
  if (std::exchange(weaponsDisabledByLock_, false)) EnableWeapons();
}

void PlayerCharacter::SetControlSuspended(bool suspended) {
  suspended_ = suspended;
  RefreshControl();
  // Ending the suspension gives back input but doesn't enable the weapons; that takes a call of
  // its own.
  if (!suspended) return;
  DisableWeapons();
  HaltMotion();
}

void PlayerCharacter::SetMenuOpen(bool open) {
  menuOpen_ = open;
  RefreshControl();
  // The player himself is the pauser, so the game goes on only when no other pauser is left.
  if (const auto pause = PauseController::Instance())
    open ? pause->AddPauser(this) : pause->RemovePauser(this);
}

// ---- His eye -----------------------------------------------------------------------------------

void PlayerCharacter::SetCameraDetached(bool detached) {
  cameraDetached = detached;
  RefreshControl();
}

void PlayerCharacter::RefreshCrosshairHidden() {
  if (!crosshair) return;
  // Update works this out again in each frame, so changes to these conditions need no call. It
  // looks at viewLocked and not viewHeld_, which is why ApplyViewLock alone leaves the crosshair
  // visible.
  crosshair->crosshairHidden = outOfPlay || suspended_ || !runMode || viewLocked ||
                               !MenuPage::IsAtRoot() || CheatCommands::IsHudHidden() ||
                               !SaveManager::Options().showCrosshair;
}

void PlayerCharacter::SetViewLocked(bool locked) {
  viewLocked = locked;
  ApplyViewLock(locked);
}

void PlayerCharacter::ApplyViewLock(bool locked) {
  viewHeld_ = locked;
  RefreshControl();
  const Vector3 angles = cameraRig->EulerAngles();  // something else may have turned it
  // Pitch and yaw are handed back to the rig so that it goes on from where the eye now looks; roll
  // is dropped.
  cameraRig->SetRotation({angles.x, angles.y});
  if (locked)
    HaltMotion();
  else
    ReleaseTriggers();
}

void PlayerCharacter::InvokeAfterDelay(float seconds) {
  // Goes through SetViewLocked, so viewLocked is cleared along with the hold and the crosshair can
  // come back.
  StartCoroutine(SceneObjectUtility::DelayedBoolCallRoutine(
      Bind<&PlayerCharacter::SetViewLocked>(this), false, seconds));
}

void PlayerCharacter::FocusOnTargetQuiet(float seconds, Ref<Transform> target,
                                         Ref<Transform> look) {
  // Returns at once while the move goes on. Both routines get the same duration and easing, so
  // that he arrives and finishes turning together. The rotation of look is read now, and if it
  // turns later he doesn't follow.
  StartCoroutine(
      TweenUtility::PositionRoutine(this, target, false, seconds, {}, Easing::InOutCubic));
  if (look)
    StartCoroutine(TweenUtility::RotateSlerpRoutine(this, look->Rotation(), false, seconds,
                                                    Easing::InOutCubic));
}

void PlayerCharacter::FocusOnTarget(float seconds, Ref<Transform> target, Ref<Transform> look) {
  FocusOnTargetQuiet(seconds, target, look);
  ApplyViewPreset(PlayerState::kSeated);
}

void PlayerCharacter::FocusOnTargetAndLock(float seconds, Ref<Transform> target,
                                           Ref<Transform> look) {
  FocusOnTargetQuiet(seconds, target, look);
  UseBoardView();
  // The lock outlasts the move: it holds until SetViewLocked is called with false, or
  // InvokeAfterDelay does so.
  SetViewLocked(true);
}

void PlayerCharacter::ApplyViewPreset(std::string_view name) {
  // One preset at a time. The old one goes off first, and its name is kept because
  // ReleaseCameraZoom needs it to switch the same one off.
  if (!zoomPreset_.empty()) cameraRig->SetProfileActive(zoomPreset_, false);
  zoomPreset_ = name;
  cameraRig->SetProfileActive(name, true);
  cameraRig->fieldOfViewOverride = true;
  cameraRig->Zoom();
}
void PlayerCharacter::UsePresentedView() { ApplyViewPreset(PlayerState::kPresented); }
void PlayerCharacter::UseBoardView() { ApplyViewPreset(PlayerState::kBeforeBoard); }

void PlayerCharacter::OverrideCameraZoom(float seconds, float fieldOfView) {
  // Written straight into the rig without touching zoomPreset_, so a preset that is on stays on
  // beneath it and is still known when the zoom is released.
  cameraRig->fieldOfView = fieldOfView;
  cameraRig->zoomDuration = seconds;
  cameraRig->fieldOfViewOverride = true;
  cameraRig->Zoom();
}

void PlayerCharacter::ReleaseCameraZoom() {
  // Read before the parameters are restored below, since that may change the duration. After a
  // zoom of 0.5 seconds he also gets half a second back.
  const float seconds = cameraRig->zoomDuration;  // it goes as gently as it came
  // Without a preset the values were overwritten directly and have to be loaded again. With one,
  // switching it off is enough, and emptying the name keeps a second release from switching it off
  // twice.
  if (zoomPreset_.empty())
    cameraRig->ReloadParameters();
  else
    cameraRig->SetProfileActive(std::exchange(zoomPreset_, {}), false);
  cameraRig->fieldOfViewOverride = false;
  cameraRig->ZoomWithin(seconds);
}

// ---- What others notice ------------------------------------------------------------------------

void PlayerCharacter::ShowThrottledNotice() {
  const double now = Time::unscaledTime;
  // Notices that come too early are dropped, not saved up: after one at second 10, the next can
  // appear from second 13. Real time, so slow motion doesn't stretch the wait.
  if (nextNoticeTime_ > now) return;
  nextNoticeTime_ = now + 3;
  ShowNotice(Localizer::Translate("It throws your shots back", "Notices"));
}

void PlayerCharacter::PlayHurtFeedback() {
  if (!hurtSoundEvent.empty()) SoundEventManager::PostEvent(hurtSoundEvent, gameObject);
}

void PlayerCharacter::Vibrate(float strength, float seconds) {
  for (int motor : {0, 1}) InputManager::Vibrate(motor, strength, seconds);
}

float PlayerCharacter::NoiseFactor() const {
  // A reduction of 0.25 leaves 0.75 of a noise and 1 leaves nothing. Below 0 it grows, -1 doubling
  // it, up to four times from -3 on.
  return noiseSuppressed ? 0 : std::clamp(1 - noiseReduction, 0.f, 4.f);
}

void PlayerCharacter::MakeNoise(float radius) {
  // Leaves before the ring, which would otherwise be shown with a radius of 0.
  if (noiseSuppressed) return;
  radius *= NoiseFactor();
  // The ring shows the radius that is really heard: 8 metres at a factor of 0.75 become 6 for both
  // the ring and the actors.
  if (const auto ring = NoiseRingIndicator::Instance()) ring->Show(radius);
  StunnableBody::AlertActorsWithin(body, radius);
}

void PlayerCharacter::SpawnLinkedObject(float radius) {
  if (const auto ring = noiseMarkerPrefab ? Instantiate(noiseMarkerPrefab, transform->Position(),
                                                        Quaternion::Identity)
                                          : nullptr)
    ring->GetComponent<NoiseRingPulse>()->SetAmount(radius, true);
  // Outside the condition, so the alarm is heard even when there is no marker to show it.
  StunnableBody::AlertActorsWithin(body, radius);
}

void PlayerCharacter::PushAlongFacing(float force) {
  // Follows the eye up and down as well, so looking up turns part of the push into height.
  motor->Kick(cameraRig->transform->Forward() * force);
}

void PlayerCharacter::AddToThrottle(Vector3 push) {
  hub->MotorThrottle.Set(hub->MotorThrottle.Get() + push);
}

void PlayerCharacter::SetThrottleLift(float force) {
  motor->RestartFall();  // or it would only slow whoever has fallen for a second
  const Vector3 throttle = hub->MotorThrottle.Get();
  // Replaces the upward part and leaves the sideways ones. Dividing makes up for slow motion: at
  // half speed a force of 4 is set as 8.
  hub->MotorThrottle.Set({throttle.x, force / Time::timeScale, throttle.z});
  flight_.NoteLift();
}

void PlayerCharacter::ThrowUp() {
  // Comes before anything is changed, because the division below has no result when time stands
  // still.
  if (Time::timeScale == 0) return;
  constexpr float kRises = 0.13f;  // game seconds in which he does most of it
  motor->ApplyLaunchBoost();
  jumpAbility->Land();
  // Turns game seconds into real ones: at half speed the 0.13 become 0.26.
  flight_.NoteLift(kRises / Time::timeScale);
}

}  // namespace halvorn

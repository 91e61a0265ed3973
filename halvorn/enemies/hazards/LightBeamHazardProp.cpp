/*
 * Runs a searchlight as a state machine, one step of physics at a time. FixedUpdate advances one
 * shared timer, runs the step of the current state, and hands the turn speed that this step chose
 * to the aimer. Enter zeroes the timer, so every threshold counts from the entry to its state.
 * Losing its target sends Detecting back to Idle and Aiming on to Closing, while Locked and Firing
 * no longer ask for one and run to their end. SetOpen, SetLight and SetFire act on a change alone,
 * so a step may call them again and again.
 */
#include "halvorn/enemies/hazards/LightBeamHazardProp.h"

#include "engine/animation/Animator.h"
#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/effects/movers/LocalRotationSlerp.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(LightBeamHazardProp,
         FIELDS(tracker, aimer, searchBeam, fireBeam, damageArea, head, lids, openLid, searchLight,
                lightIntensity, lightFadeTime, detectTime, transitionTime, transitionSoundTime,
                openWait, aimTime, fireHoldTime, fireFadeTime, fireTime, hitPause, aimWidthStart,
                aimWidthEnd, aimEase, aimWobbleCurve, fireWobble, noiseFrequency, idleTurnSpeed,
                fireTurnSpeed, turnSpeedRate, openSound, closeSound, lockSound, fireStartSound,
                fireStopSound),
         MUST_HAVE(tracker, aimer, searchBeam, fireBeam, damageArea))

void LightBeamHazardProp::Awake() {
  body_ = GetComponentInChildren<DamageableBody>();
  animator_ = GetComponent<Animator>();
  if (damageArea) damageArea->AddTriggeredListener(Bind<&LightBeamHazardProp::OnHit>(this));
}

void LightBeamHazardProp::Start() {
  if (searchLight) searchLight->gameObject->SetActive(false);
  // The lids count as closed from the first, so SetOpen(false) would return early and never set
  // this.
  if (body_) body_->invulnerable = true;
}

// Leaves the lids as they are; Rest shuts them in the next step that gets as far as Idle.
void LightBeamHazardProp::FallStill() {
  SetLight(false);
  SetFire(false);
  state_ = State::Idle;
  timer_ = 0;
}

/// It needs a moment before it hurts again.
void LightBeamHazardProp::OnHit() {
  pauseUntil_ = Time::time + hitPause;
  // Burn has to take up its speed anew after the pause: at 100 a second it needs 0.3 seconds to be
  // back at 30 degrees a second.
  turnSpeed_ = 0;
}

/// Whom it has only heard, far across a hall, it doesn't burn.
bool LightBeamHazardProp::CanDetect() const {
  // The order matters: the target's point is asked for only once there is a target.
  return tracker && tracker->enabled() && tracker->HasTarget() &&
         Vector3::Distance(tracker->TargetPoint(), transform->Position()) < tracker->sightRange &&
         !LevelAlertManager::IsPlayerSafe();
}

void LightBeamHazardProp::Enter(State state) {
  state_ = state;
  timer_ = 0;
}

void LightBeamHazardProp::FixedUpdate() {
  if (!aimer || !searchBeam || !fireBeam) return;
  if (LevelManager::IsLevelOver()) return FallStill();
  // Returning here also stops the timer, so a pause isn't taken out of fireTime but lengthens the
  // burn.
  if (firing_ && Time::time < pauseUntil_) {  // its fire stands still, and burns on after that
    aimer->turnSpeed = 0;
    return;
  }
  // Haste shortens only noticing and closing: at 2, a detectTime of 1 second is over in half a
  // second. Opening, aiming and firing keep their times, so the warning before the fire stays as
  // long as it was.
  const bool isShut = state_ == State::Detecting || state_ == State::Closing;
  timer_ += Time::fixedDeltaTime * (isShut ? ActorTuning::Haste() : 1);
  if (isShut || state_ == State::Idle) Straighten();
  switch (state_) {
    case State::Idle:
      Rest();
      break;
    case State::Detecting:
      Detect();
      break;
    case State::Opening:
      Open();
      break;
    case State::Aiming:
      Search();
      break;
    case State::Locked:
      LockOn();
      break;
    case State::Firing:
      Burn();
      break;
    case State::Closing:
      turnSpeed_ = idleTurnSpeed;
      if (timer_ > transitionTime) Enter(State::Detecting);
  }
  // Set after the state's step, so that a change of speed counts in this very step.
  aimer->turnSpeed = turnSpeed_;
  if (lightOn_) Brighten();
}

void LightBeamHazardProp::Rest() {
  turnSpeed_ = 0;
  SetOpen(false);
  if (CanDetect()) Enter(State::Detecting);
}

void LightBeamHazardProp::Detect() {
  if (!CanDetect()) return Enter(State::Idle);
  turnSpeed_ = idleTurnSpeed;
  if (timer_ < detectTime) return;
  SetOpen(true);
  Enter(State::Opening);
}

// It can be hurt as soon as its lids have had their transitionTime, but searches only openWait
// later: with 0.8 and 1, after 1.8 seconds.
void LightBeamHazardProp::Open() {
  if (timer_ < transitionTime) return;
  if (body_) body_->invulnerable = false;
  // LockOn has narrowed the beam to nothing the last time, so its width is put back before it is
  // lit.
  searchBeam->baseWidth = aimWidthStart;
  SetLight(true);
  if (timer_ > transitionTime + openWait) Enter(State::Aiming);
}

void LightBeamHazardProp::Search() {
  if (!CanDetect()) {
    SetLight(false);
    SetOpen(false);
    return Enter(State::Closing);
  }
  const float part = Mathf::Clamp01(timer_ / std::max(aimTime, 0.01f));
  Waver(aimWobbleCurve.Evaluate(part));
  searchBeam->baseWidth =
      Mathf::Lerp(aimWidthStart, aimWidthEnd, TweenUtility::Ease01(part, aimEase));
  // Both are needed: aimTime is the least it takes, and a target that keeps ahead of the aimer
  // holds it here, at its narrowest width, for longer.
  if (timer_ < aimTime || !aimer->IsAligned()) return;
  turnSpeed_ = 0;
  SoundEventManager::PostEvent(lockSound, gameObject);
  Enter(State::Locked);
}

void LightBeamHazardProp::LockOn() {
  // Negative while it holds, which the clamp turns into full width. With 0.3 and 0.3 seconds, 0.45
  // gives half gone, and a width of 0.15 shrinks to 0.075.
  const float gone = Mathf::Clamp01((timer_ - fireHoldTime) / std::max(fireFadeTime, 0.01f));
  searchBeam->baseWidth = aimWidthEnd * (1 - gone);
  if (timer_ < fireHoldTime + fireFadeTime) return;
  SetLight(false);
  Enter(State::Firing);
}

void LightBeamHazardProp::Burn() {
  SetFire(true);
  // Search left the speed at zero, so the burning beam starts slowly and gives him time to run.
  turnSpeed_ = Mathf::MoveTowards(turnSpeed_, fireTurnSpeed, turnSpeedRate * Time::fixedDeltaTime);
  Waver(fireWobble);
  if (timer_ < fireTime) return;
  SetFire(false);
  SetOpen(false);
  Enter(State::Closing);
}

// Noise from 0 to 1 becomes a tilt from +most to -most: 0.25 with a most of 4 gives 2 degrees.
// Swapping the coordinates gives the two axes different runs of noise.
void LightBeamHazardProp::Waver(float most) const {
  if (!head) return;
  const float at = timer_ * noiseFrequency;
  head->SetLocalEulerAngles(
      {(1 - 2 * Mathf::PerlinNoise(at, 0)) * most, (1 - 2 * Mathf::PerlinNoise(0, at)) * most, 0});
}

/// Stunned or fled from as it wavered, it would leap there when it next opens.
void LightBeamHazardProp::Straighten() const {
  constexpr float kSpeed = 30;  // degrees a second
  if (head)
    head->SetLocalRotation(Quaternion::RotateTowards(head->LocalRotation(), Quaternion::Identity,
                                                     kSpeed * Time::fixedDeltaTime));
}

void LightBeamHazardProp::SetOpen(bool open) {
  if (std::exchange(open_, open) == open) return;
  SoundEventManager::PostEventDelayed(open ? openSound : closeSound, transitionSoundTime,
                                      gameObject);
  if (animator_) animator_->SetBool("Open", open);
  for (LocalRotationSlerp& lid : Alive(lids))
    lid.SetTarget(open ? openLid : nullptr, transitionTime);
  // Closing protects it at once; opening leaves it to Open to end that, when the lids are out of
  // the way.
  if (!open && body_) body_->invulnerable = true;
}

void LightBeamHazardProp::SetLight(bool on) {
  if (std::exchange(lightOn_, on) == on) return;
  if (searchBeam) on ? searchBeam->SwitchOn() : searchBeam->SwitchOff();
  if (!searchLight) return;
  searchLight->intensity = 0;
  searchLight->gameObject->SetActive(on);
}

/// From dark, as it is switched on.
void LightBeamHazardProp::Brighten() const {
  if (!searchLight) return;
  // An intensity of 5 over 1 second gains 0.1 in a step of 0.02 seconds; the lower bound keeps a
  // fade time of zero from dividing by zero.
  const float gain = lightIntensity * Time::fixedDeltaTime / std::max(lightFadeTime, 0.01f);
  searchLight->intensity = std::min(lightIntensity, searchLight->intensity + gain);
}

void LightBeamHazardProp::SetFire(bool on) {
  if (std::exchange(firing_, on) == on) return;
  if (fireBeam) on ? fireBeam->SwitchOn() : fireBeam->SwitchOff();
  SoundEventManager::PostEvent(on ? fireStartSound : fireStopSound, gameObject);
}

}  // namespace halvorn

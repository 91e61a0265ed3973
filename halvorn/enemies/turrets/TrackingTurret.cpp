/*
 * Update scans at intervals, and while there is a target, Track turns to it, warns and fires.
 * SetTarget is where target_ changes, and it sets sound, sight and the earliest shot along with
 * it. SweepingTurret runs the same Update first and adds a wobble that turns the same transform,
 * so the wobble has to be off while Track aims.
 */
#include "halvorn/enemies/turrets/TrackingTurret.h"

#include <algorithm>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponShooter.h"
#include "halvorn/effects/movers/Wobbles.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

DESCRIBE(TrackingTurret,
         FIELDS(detectionRadius, turnSpeed, rescanInterval, aimTolerance, warnTime, sight, warning,
                foundSound),
         NEEDS(WeaponShooter))
DESCRIBE(SweepingTurret, FIELDS(sweepAmplitude, sweepFrequency, sweepYawOffset, yawFollower))

void TrackingTurret::Awake() {
  shooter_ = GetComponent<WeaponShooter>();
  if (const auto health = transform->Root()->GetComponent<DamageableBody>())
    health->AddDamagedCallback(Bind<&TrackingTurret::OnHurt>(this));
}

/// It looks who that was.
void TrackingTurret::OnHurt(float) {
  // Makes the next Update scan at once. With a target it must not, as that scan would let him go.
  if (!target_) nextScanAt_ = 0;
}

void TrackingTurret::Update() {
  if (Time::time > nextScanAt_) {
    nextScanAt_ = Time::time + rescanInterval;
    // Scans take turns: with an interval of 2, one found at 2 s is dropped at 4 s, and the next
    // search is at 6 s.
    SetTarget(target_ ? nullptr : FindTarget());
  }
  if (target_ && IsPlayerHidden()) SetTarget(nullptr);  // it looks round again only in a while
  if (target_) Track();
}

void TrackingTurret::SetTarget(Ref<Transform> target) {
  // The delay and the warning start anew when it goes from nobody to somebody, not when a target
  // is cleared.
  if (target && !target_) {
    SoundEventManager::PostEvent(foundSound, gameObject);
    fireAt_ = Time::time + warnTime + TimeToTurnTo(*transform);
    hasWarned_ = false;
  }
  target_ = target;
  if (warning && !target) warning->Stop();
  if (sight) target ? sight->SwitchOn() : sight->SwitchOff();
}

Ref<Transform> TrackingTurret::FindTarget() const {
  if (IsPlayerHidden()) return {};
  const Vector3 eye = transform->Position();
  for (const Ref<Collider>& found :
       Physics::OverlapSphere(eye, detectionRadius, 1 << Layer::Player)) {
    const RaycastHit hit = Physics::Linecast(eye, found->transform->Position() + Vector3::Up);
    // Something else that is hit first hides him; his own collider at the end of the line doesn't.
    if (!hit || hit.collider == found) return found->transform;
  }
  return {};
}

void TrackingTurret::Track() {
  const auto collider = target_->GetComponent<Collider>();
  Vector3 goal = collider ? collider->WorldBounds().center : target_->Position();
  // He moves in steps and sees himself glide: its light would jerk along after him.
  if (const auto player = target_->GetComponent<PlayerCharacter>())
    goal += player->motor->SmoothPosition() - player->transform->Position();
  const Vector3 way = goal - transform->Position();
  transform->SetRotation(
      Quaternion::RotateTowards(transform->Rotation(), Quaternion::LookRotation(way),
                                turnSpeed * ActorTuning::Haste() * Time::deltaTime));
  // Height is left out, so it may fire while it is still tilting up or down to him.
  const float aside =
      Vector3::Angle(SpatialMath::Flatten(transform->Forward()), SpatialMath::Flatten(way));
  // Seconds until it is within tolerance: 60 degrees aside with a tolerance of 10, at 50 degrees a
  // second and a haste of 1, makes 1. Below zero it is there already. This has to come before the
  // return below, since the warning belongs to the time when it can't fire yet.
  Warn((aside - aimTolerance) / (turnSpeed * ActorTuning::Haste()));
  if (aside >= aimTolerance || !shooter_ || Time::time < fireAt_) return;
  const auto muzzle = shooter_->spawnPoint;  // its barrels may stick in a wall
  if (!muzzle ||
      !SceneObjectUtility::IsLineBlocked(transform->Position(), muzzle->transform->Position()))
    shooter_->TryFire();
}

/// As soon as it is certain when it fires: it may have its back to him.
void TrackingTurret::Warn(float timeToTurn) {
  // A shot needs both the delay over and the angle reached, so the later of the two counts.
  const float left = std::max(fireAt_ - Time::time, timeToTurn);
  if (!warning || !warning->clip || hasWarned_ || left <= 0) return;
  // With a warnTime of 1 and 3 s still to turn, it waits until 1 s is left.
  if (timeToTurn > std::max(fireAt_ - Time::time, warnTime)) return;
  hasWarned_ = true;
  // Stretches or squeezes the clip to end with the shot: 2 s of sound with 1 s left plays at pitch
  // 2.
  warning->pitch = warning->clip->OwnLength() / left;
  warning->Play();
}

void SweepingTurret::Awake() {
  TrackingTurret::Awake();
  sweep_ = gameObject->AddComponent<RandomRotationWobble>();
  sweep_->amplitude = {0, sweepAmplitude, 0};
  sweep_->frequency = {0, sweepFrequency, 0};
  sweep_->randomYaw = sweepYawOffset;
  sweep_->smooth = true;
  // Its tilt is kept from here on; Update replaces the yaw alone.
  if (yawFollower) followerAngles_ = yawFollower->transform->EulerAngles();
}

void SweepingTurret::OnEnable() {
  if (sweep_) sweep_->SetEnabled(true);
}

void SweepingTurret::FallStill() {
  TrackingTurret::FallStill();
  if (sweep_) sweep_->SetEnabled(false);
}

void SweepingTurret::Update() {
  TrackingTurret::Update();
  if (Target()) {
    sweep_->SetEnabled(false);
    // Twice the interval, so that at least one more scan comes while it still faces where he was.
    sweepAt_ = Time::time + 2 * rescanInterval;
  } else if (!sweep_->enabled() && Time::time > sweepAt_) {
    sweep_->SetEnabled(true);
  }
  if (!yawFollower) return;
  followerAngles_.y = transform->EulerAngles().y;
  yawFollower->transform->SetEulerAngles(followerAngles_);
}

}  // namespace halvorn

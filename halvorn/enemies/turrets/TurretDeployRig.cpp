/*
 * Unfolds a gunner when its tracker has a target and folds it once the target is lost and the
 * pivot is back at rest. FixedUpdate drives this, with deployed_ and retracting_ as its memory,
 * and ends by copying the pivot's angles to the visible parts. Through IsBusy the gunner is told
 * to wait until it is unfolded and the animation has stopped.
 */
#include "halvorn/enemies/turrets/TurretDeployRig.h"

#include "engine/animation/Animation.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(TurretDeployRig, FIELDS(yawPart, pitchPart, restReference, animation, deploySound),
         NEEDS(TargetTracker))

void TurretDeployRig::Awake() {
  turret_ = GetComponent<EnemyGunner>();
  tracker_ = GetComponent<TargetTracker>();
  if (turret_ && turret_->pivot && restReference)
    turret_->controller = this;
  else  // it would hold its fire for good
    Log::Error("What unfolds needs a restReference, and a gunner with a pivot", this);
  // The height from which AlignHeight measures the first rise.
  if (yawPart) yawHeight_ = yawPart->LocalPosition().y;
}

bool TurretDeployRig::IsBusy() const {
  return retracting_ || !deployed_ || (animation && animation->isPlaying());
}

void TurretDeployRig::FixedUpdate() {
  constexpr float kThere = 1;  // degrees
  if (!turret_ || !turret_->pivot || !restReference || !tracker_ || !tracker_->enabled()) return;
  Transform& pivot = *turret_->pivot->transform;
  AlignHeight();
  if (tracker_->HasTarget()) {
    // One who turns up while it is swinging back just ends that: deployed_ is still true, so
    // neither sound nor animation starts again.
    retracting_ = false;
    if (!std::exchange(deployed_, true)) {
      SoundEventManager::PostEvent(deploySound, gameObject);
      pivot.SetRotation(restReference->Rotation());
      Play(1);
    }
  } else if (deployed_) {
    retracting_ = true;
    const Quaternion rest = restReference->Rotation();
    // At a turnSpeed of 25 and steps of 0.02 s this is half a degree a step, so 90 degrees take
    // some 3.6 s before it folds.
    pivot.SetRotation(Quaternion::RotateTowards(pivot.Rotation(), rest,
                                                Time::fixedDeltaTime * turret_->turnSpeed));
    if (Quaternion::Angle(pivot.Rotation(), rest) < kThere) {
      deployed_ = retracting_ = false;
      Play(-1);
    }
  }
  Follow();
}

/// What rises takes along where it aims and fires from.
void TurretDeployRig::AlignHeight() {
  if (!yawPart) return;
  const float height = yawPart->LocalPosition().y;
  // Only the change since the last step, so a rise from 0.4 to 0.5 lifts both by 0.1 once.
  const Vector3 rise = Vector3::Up * (height - std::exchange(yawHeight_, height));
  if (rise == Vector3::Zero) return;
  for (Transform* part : {turret_->pivot->transform, restReference.Get()})
    part->SetLocalPosition(part->LocalPosition() + rise);
}

void TurretDeployRig::Play(float speed) {
  if (!animation || !animation->clip) return;
  AnimationState& state = animation->State(animation->clip->Name());
  state.speed = speed;
  // While it is playing the time is kept and only the speed turns: half unfolded, it folds from
  // there.
  if (!animation->isPlaying()) state.normalizedTime = speed < 0 ? 1 : 0;  // or it turns round there
  animation->Play();
}

void TurretDeployRig::Follow() const {
  // Pivot angles of (10, 40, 0) give the yaw part 40 about y and the pitch part 10 about x; roll
  // is dropped.
  const Vector3 angles = turret_->pivot->transform->LocalEulerAngles();
  if (yawPart) yawPart->SetLocalEulerAngles({0, angles.y, 0});
  if (pitchPart) pitchPart->SetLocalEulerAngles({angles.x, 0, 0});
}

}  // namespace halvorn

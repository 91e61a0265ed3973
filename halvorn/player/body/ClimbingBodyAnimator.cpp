#include "halvorn/player/body/ClimbingBodyAnimator.h"

#include <cmath>
#include <utility>

#include "engine/animation/Animator.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

DESCRIBE(ClimbingBodyAnimator, FIELDS(climbBodyOffset, climbYawLimit),
         CALLS(OnStart_OutOfControl, OnStop_OutOfControl))

void ClimbingBodyAnimator::StartUp() {
  ViewPresentationController::StartUp();
  jumpAbility_ = transform->Root()->GetComponentInChildren<JumpAbility>();
  SaveYawLimit();
}

void ClimbingBodyAnimator::WidenYawLimit() {
  SaveYawLimit();
  maxBodyViewYaw = climbYawLimit;
}

bool ClimbingBodyAnimator::IsAtWall() const { return jumpAbility_ && jumpAbility_->HasHold(); }

void ClimbingBodyAnimator::PerFrame() {
  ViewPresentationController::PerFrame();
  const bool isAtWall = IsAtWall();
  if (isAtWall) PlaceWhileClimbing();
  if (!hub_->FirstPersonView.Get()) return;
  // As he sees it, the body takes a moment to get there and back.
  constexpr float kPace = 12;  // a second, of what is left of the way
  const Vector3 eye = eye_->transform->Position();
  const float yaw = transform->EulerAngles().y, kept = std::exp(-kPace * Time::deltaTime);
  const bool changes = std::exchange(wasAtWall_, isAtWall) != isAtWall;
  if (changes) {
    behind_ = seen_ - (transform->Position() - eye);
    yawBehind_ = Mathf::DeltaAngle(yaw, seenYaw_);
  }
  BendSoftly(changes, kept);
  behind_ *= kept;
  yawBehind_ *= kept;
  transform->SetPosition(transform->Position() + behind_);
  transform->SetEulerAngles({0, yaw + yawBehind_, 0});
  seen_ = transform->Position() - eye;
  seenYaw_ = yaw + yawBehind_;
}

/// At a wall his back doesn't follow his look. `kept` is what is left of the way since the last
/// frame.
void ClimbingBodyAnimator::BendSoftly(bool changes, float kept) {
  Transform& back = *boneChain_.back();
  const Quaternion now = back.LocalRotation();
  if (changes) bendBehind_ = seenBend_ * Quaternion::Inverse(now);
  bendBehind_ = Quaternion::Slerp(Quaternion::Identity, bendBehind_, kept);
  seenBend_ = bendBehind_ * now;
  back.SetLocalRotation(seenBend_);
}

/// The wall keeps his eye away from it. His head must not come before that, or he would look down
/// his own back.
void ClimbingBodyAnimator::PlaceWhileClimbing() {
  constexpr float kBehindEye = 0.12f;  // metres, as seen from the wall
  const Vector3 away = SpatialMath::Flatten(jumpAbility_->WallNormal()).Normalized();
  transform->SetPosition(transform->Position() + climbBodyOffset);
  transform->SetRotation(Quaternion::LookRotation(-away));
  if (!hub_->FirstPersonView.Get()) return;
  const Vector3 head = boneChain_.front()->Position(), eye = eye_->transform->Position();
  const float before = Vector3::Dot(eye - head, away) + kBehindEye;
  transform->SetPosition(transform->Position() + away * before);
}

void ClimbingBodyAnimator::UpdateAnimatorParameters() {
  ViewPresentationController::UpdateAnimatorParameters();
  if (!jumpAbility_) return;
  animator_->SetBool("Climbing", IsAtWall());
  animator_->SetBool("Hanging", jumpAbility_->Hanging());
  animator_->SetFloat("LedgeHeight", jumpAbility_->LedgeHeight());
}

void ClimbingBodyAnimator::UpdateBodyYaw() {
  if (!IsAtWall()) ViewPresentationController::UpdateBodyYaw();
}
void ClimbingBodyAnimator::UpdateSpineLook() {
  if (!IsAtWall()) ViewPresentationController::UpdateSpineLook();
}

}  // namespace halvorn

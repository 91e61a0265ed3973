/*
 * Objects here are led to a pose by springs, by a fixed offset or by looking at something. The
 * spring follower drives its rigidbody with accelerations, or integrates its own velocity if it
 * has none. The look-at moves nothing itself: it writes a goal rotation into a target handle, and
 * the spring follower is such a handle. Rest poses and most offsets are taken when a component is
 * enabled or started, so the pose at that moment counts.
 */
#include "halvorn/animation/kit/Followers.h"

#include <utility>

#include "engine/base/Application.h"
#include "engine/base/Time.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/motion/VectorOps.h"

namespace halvorn {

DESCRIBE(SpringTargetFollower, FIELDS(drivePosition, driveRotation, positionGains, rotationGains))
DESCRIBE(LimitedLookAt, FIELDS(lookTarget, handle, maxStepDegrees, maxAngleDegrees))
DESCRIBE(LocalPositionSpring, FIELDS(springEnabled, gains))
DESCRIBE(AnchorOffsetFollower, FIELDS(follower, anchor))
DESCRIBE(OffsetFollower, FIELDS(follower, release, positionOffset, rotationOffset))

// ---- On springs --------------------------------------------------------------------------------

void SpringTargetFollower::OnEnable() {
  TargetHandle::OnEnable();
  body_ = GetComponent<Rigidbody>();
  // Whatever local pose it has on being enabled becomes the rest pose, so enabling it again while
  // it is displaced moves the rest.
  restLocalPosition_ = transform->LocalPosition();
  restLocalRotation_ = transform->LocalRotation();
}

void SpringTargetFollower::KitUpdate(float dt) {
  TargetHandle::KitUpdate(dt);
  // With no target the goal is the rest pose, carried along by the parent. `localRotation` is
  // applied last, so it turns within the rest pose.
  if (!target) {
    const auto parent = transform->Parent();
    targetPosition = parent ? parent->TransformPoint(restLocalPosition_) : restLocalPosition_;
    targetRotation = (parent ? parent->Rotation() : Quaternion::Identity) * restLocalRotation_ *
                     localRotation;
  }
  const Vector3 position = transform->Position();
  const Quaternion rotation = transform->Rotation();
  // With a body, physics owns the velocities; the two members serve only when there is none.
  const Vector3 speed = body_ ? body_->Velocity() : velocity;
  const Vector3 spin = body_ ? body_->AngularVelocity() : angularVelocity;
  const Vector3 push = positionGains.EvaluateVector(targetPosition, position, speed);
  const Vector3 twist = rotationGains.AngularAcceleration(targetRotation, rotation, spin);
  if (body_) {
    // Acceleration mode leaves out mass and inertia, so the same gains suit light and heavy
    // bodies. Physics does the integrating, hence the return.
    if (driveRotation) body_->AddTorque(twist, ForceMode::Acceleration);
    if (drivePosition) body_->AddForce(push, ForceMode::Acceleration);
    return;
  }
  if (driveRotation) {
    // The velocity is renewed before it moves anything, here and for the position below; the other
    // order would feed energy into the spring.
    angularVelocity += twist * dt;
    const float angle = angularVelocity.Magnitude() * dt;
    // The turn stands on the left because the spin is about world axes. A spin of 2 over a step of
    // 0.02 turns by 0.04 radians.
    transform->SetRotation(VectorOps::AngleAxisRadians(angle, angularVelocity.Normalized()) *
                           rotation);
  }
  if (drivePosition) {
    velocity += push * dt;
    transform->SetPosition(position + velocity * dt);
  }
}

void LocalPositionSpring::Start() {
  restLocalPosition_ = transform->LocalPosition();
  if (const auto parent = transform->Parent()) lastParentPosition_ = parent->Position();
}

void LocalPositionSpring::Update() {
  if (!springEnabled) return;
  Vector3 place = transform->LocalPosition();
  if (const auto parent = transform->Parent()) {  // it stays behind at first
    // Stores the parent's new place while taking the way from the old one, so each move counts
    // once.
    const Vector3 moved =
        parent->Position() - std::exchange(lastParentPosition_, parent->Position());
    // If an unscaled, unturned parent moves 1 along x, the child is set back by 1 and the spring
    // then draws it to its rest place.
    place -= parent->InverseTransformVector(moved);
  }
  // Place and velocity are both in the parent's space here.
  velocity += gains.EvaluateVector(restLocalPosition_, place, velocity) * Time::deltaTime;
  transform->SetLocalPosition(place + velocity * Time::deltaTime);
}

// ---- At an offset ------------------------------------------------------------------------------

void AnchorOffsetFollower::Start() {
  // The offset is in world axes, so it doesn't turn with the anchor.
  if (follower && anchor) anchorOffset_ = follower->Position() - anchor->Position();
}

void AnchorOffsetFollower::Update() {
  if (follower && anchor) follower->SetPosition(anchor->Position() + anchorOffset_);
}

void OffsetFollower::OnFieldsChanged() {
  // Outside play the offsets are taken from where the follower stands; in play they stay as they
  // are.
  if (Application::isPlaying || !follower) return;
  positionOffset = transform->InverseTransformPoint(follower->Position());
  rotationOffset = Quaternion::Inverse(transform->Rotation()) * follower->Rotation();
}

void OffsetFollower::KitUpdate(float) {
  // At 0 the follower sits at its offset, at 0.5 halfway to this transform's own pose. At exactly
  // 1 it isn't touched, so something else can move it.
  if (!follower || release == 1) return;
  const Vector3 own = transform->Position();
  const Quaternion turned = transform->Rotation();
  follower->SetPositionAndRotation(
      Vector3::LerpUnclamped(transform->TransformPoint(positionOffset), own, release),
      Quaternion::Lerp(turned * rotationOffset, turned, release));
}

// ---- Looking -----------------------------------------------------------------------------------

LimitedLookAt::LimitedLookAt() {
  // Moves the work from Update to the fixed update.
  runsInUpdate = false;
  runsInFixedUpdate = true;
}

void LimitedLookAt::OnEnable() {
  MotionKitBehaviour::OnEnable();
  restLocalRotation_ = transform->LocalRotation();
  if (!handle) handle = GetComponent<TargetHandle>();
}

void LimitedLookAt::KitUpdate(float) {
  if (!lookTarget || !handle) return;
  const auto parent = transform->Parent();
  const Quaternion rest = parent ? parent->Rotation() * restLocalRotation_ : restLocalRotation_;
  const Vector3 way = lookTarget->Position() - transform->Position();
  const Quaternion look = Quaternion::LookRotation(way);
  // Beyond the angle it goes back to rest and doesn't stop at the edge.
  const bool follows = Quaternion::Angle(rest, look) <= maxAngleDegrees;
  // The turn starts from rest at each call, so `maxStepDegrees` bounds the whole turn. With 30 and
  // a largest angle of 60, a target 50 degrees off gives 30, and one 70 degrees off gives 0.
  handle->targetRotation = follows ? Quaternion::RotateTowards(rest, look, maxStepDegrees) : rest;
  // A spring follower without a target makes its goal anew from its rest pose and this value,
  // which would otherwise undo the line above.
  handle->localRotation = Quaternion::Inverse(rest) * handle->targetRotation;  // if it rests
}

}  // namespace halvorn

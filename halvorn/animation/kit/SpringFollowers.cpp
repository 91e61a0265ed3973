/*
 * Moves things on springs or at an offset, and turns a handle to look at something. The springs
 * turn their gains into acceleration, add that to a velocity and move the pose by it in short
 * steps; where there is a Rigidbody to push, physics does the moving. LimitedLookAt only writes
 * rotations into a TargetHandle, which may be a SpringTargetFollower that then swings there.
 * RestPose has to be woken on enabling and put to sleep on disabling, or a thing caught in
 * mid-swing would take that pose for its rest.
 */
#include "halvorn/animation/kit/SpringFollowers.h"

#include <algorithm>
#include <utility>

#include "engine/base/Application.h"
#include "engine/base/Time.h"
#include "engine/graphics/Gizmos.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/kit/KitDebugDraw.h"
#include "halvorn/util/motion/VectorOps.h"

namespace halvorn {

DESCRIBE(SpringTargetFollower, FIELDS(drivePosition, driveRotation, positionGains, rotationGains))
DESCRIBE(LimitedLookAt, FIELDS(lookTarget, handle, maxStepDegrees, maxAngleDegrees),
         MUST_HAVE(lookTarget))
DESCRIBE(LocalPositionSpring, FIELDS(springEnabled, gains))
DESCRIBE(AnchorOffsetFollower, FIELDS(follower, anchor), MUST_HAVE(anchor, follower))
DESCRIBE(OffsetFollower, FIELDS(follower, release, positionOffset, rotationOffset),
         MUST_HAVE(follower))

void RestPose::Wake(const Transform& thing) {
  // A pose equal to the one kept by Sleep was only reached by swinging, so the rest stays. Any
  // other was set meanwhile and becomes the new rest, position and rotation each for itself.
  if (thing.LocalPosition() != lastPosition_) position = thing.LocalPosition();
  if (thing.LocalRotation() != lastRotation_) rotation = thing.LocalRotation();
}

void RestPose::Sleep(const Transform& thing) {
  lastPosition_ = thing.LocalPosition();
  lastRotation_ = thing.LocalRotation();
}

// ---- On springs --------------------------------------------------------------------------------

void SpringTargetFollower::OnEnable() {
  TargetHandle::OnEnable();
  body_ = GetComponent<Rigidbody>();
  rest_.Wake(*transform);
}

void SpringTargetFollower::OnDisable() {
  rest_.Sleep(*transform);
  TargetHandle::OnDisable();
}

Ref<Rigidbody> SpringTargetFollower::Body() const {
  // Asked anew at each call, as a body can become kinematic or stop being so while this is
  // enabled.
  return body_ && !body_->IsKinematic() ? body_ : nullptr;
}

/// In small steps, or springs would fly off after a frame that took long.
template <class Work>
static void InSteps(float dt, Work&& work) {
  constexpr float kStep = 0.02f;  // seconds
  // A dt of 0.05 is worked off as 0.02, 0.02 and 0.01. Zero does no work at all, which is how
  // KitUpdate leaves out a drive that is off.
  for (; dt > 0; dt -= kStep) work(std::min(dt, kStep));
}

void SpringTargetFollower::KitUpdate(float dt) {
  TargetHandle::KitUpdate(dt);
  if (!target) {
    const auto parent = transform->Parent();
    targetPosition = parent ? parent->TransformPoint(rest_.position) : rest_.position;
    // The extra localRotation comes last, within the rest, so LimitedLookAt can still turn a thing
    // that has no target.
    targetRotation =
        (parent ? parent->Rotation() : Quaternion::Identity) * rest_.rotation * localRotation;
  }
  Vector3 position = transform->Position();
  Quaternion rotation = transform->Rotation();
  if (const auto body = Body()) {
    // Pushed once a frame, it would hang on stiffer springs the more frames there are.
    if (std::exchange(runsInUpdate, false)) {
      // From now on the physics pass calls this, and the push of this one frame is left out.
      // Nothing here switches back, so a body that turns kinematic later is moved in fixed steps.
      runsInFixedUpdate = true;
      return;
    }
    if (driveRotation)
      body->AddTorque(
          rotationGains.AngularAcceleration(targetRotation, rotation, body->AngularVelocity()),
          ForceMode::Acceleration);
    if (drivePosition)
      body->AddForce(positionGains.EvaluateVector(targetPosition, position, body->Velocity()),
                     ForceMode::Acceleration);
    return;
  }
  InSteps(driveRotation ? dt : 0, [&](float step) {
    // The velocity changes first and then moves the pose; the other order would feed energy into
    // the spring.
    angularVelocity +=
        rotationGains.AngularAcceleration(targetRotation, rotation, angularVelocity) * step;
    const float angle = angularVelocity.Magnitude() * step;
    // The turn goes on the left because angularVelocity is in world axes.
    rotation = VectorOps::AngleAxisRadians(angle, angularVelocity.Normalized()) * rotation;
  });
  InSteps(drivePosition ? dt : 0, [&](float step) {
    velocity += positionGains.EvaluateVector(targetPosition, position, velocity) * step;
    position += velocity * step;
  });
  transform->SetPositionAndRotation(position, rotation);
}

// Read once, so switching this off and on in mid-swing doesn't shift the rest.
void LocalPositionSpring::Start() { restLocalPosition_ = transform->LocalPosition(); }

void LocalPositionSpring::OnEnable() {
  const auto parent = transform->Parent();
  // Taken afresh at each enabling, or the way its parent went meanwhile would count as one sudden
  // move.
  if (parent) lastParentPosition_ = parent->Position();
  movesInSteps_ = parent && parent->GetComponentInParent<SmoothMotion>();
}

void LocalPositionSpring::Swing() {
  constexpr float kFastest = 150;  // metres a second; beyond that, its parent was put elsewhere
  Vector3 place = transform->LocalPosition(), behind;
  if (const auto parent = transform->Parent()) {  // it stays behind at first
    const Vector3 before = std::exchange(lastParentPosition_, parent->Position());
    const Vector3 way = parent->Position() - before;
    // At 60 frames a second the limit is 150 / 60 = 2.5 m in a frame. A longer way leaves behind
    // at zero, so the thing goes along with its parent without a lag; the lower bound on the time
    // keeps very short frames from shrinking the limit.
    if (way.Magnitude() < kFastest * std::max(Time::deltaTime, 1 / 60.f))
      behind = parent->InverseTransformVector(way);
  }
  // Comes after the parent's place was noted, so switching the spring on again doesn't make up for
  // all the way gone since.
  if (!springEnabled) return;
  InSteps(Time::deltaTime, [&](float step) {
    // The lag is shared out by time: in a frame of 0.05 s the steps take 40, 40 and 20 percent of
    // it.
    place -= behind * (step / Time::deltaTime);
    velocity += gains.EvaluateVector(restLocalPosition_, place, velocity) * step;
    place += velocity * step;
  });
  transform->SetLocalPosition(place);
}

// ---- At an offset ------------------------------------------------------------------------------

void AnchorOffsetFollower::Start() {
  // Kept in world axes, so the follower stays on the same side when the anchor turns.
  if (follower && anchor) anchorOffset_ = follower->Position() - anchor->Position();
}

void AnchorOffsetFollower::Update() {
  if (!follower || !anchor) return;
  follower->SetPosition(anchor->Position() + anchorOffset_);
  SmoothMotion::ShowOn(*anchor, follower);
}

void OffsetFollower::OnFieldsChanged() {
  // While playing, KitUpdate places the follower from these offsets, so recording then would feed
  // its own output back in.
  if (Application::isPlaying || !follower) return;
  positionOffset = transform->InverseTransformPoint(follower->Position());
  rotationOffset = Quaternion::Inverse(transform->Rotation()) * follower->Rotation();
}

void OffsetFollower::KitUpdate(float) {
  // Only exactly 1 lets go of the follower. An offset of 1 m at a release of 0.25 still holds it
  // 0.75 m away.
  if (!follower || release == 1) return;
  const Vector3 own = transform->Position();
  const Quaternion turned = transform->Rotation();
  follower->SetPositionAndRotation(
      Vector3::LerpUnclamped(transform->TransformPoint(positionOffset), own, release),
      Quaternion::Lerp(turned * rotationOffset, turned, release));
  SmoothMotion::ShowOn(*transform, follower);
}

// ---- Looking -----------------------------------------------------------------------------------

LimitedLookAt::LimitedLookAt() {
  // The constraint's points start as null pointers, and SetFrame and KitUpdate write through these
  // two. It reads no pole, so none is made.
  look_.origin = MakePoint();
  look_.target = MakePoint();
  runsInUpdate = false;
  runsInFixedUpdate = true;
}

void LimitedLookAt::OnEnable() {
  MotionKitBehaviour::OnEnable();
  rest_.Wake(*transform);
  if (!handle) handle = GetComponent<TargetHandle>();
}

void LimitedLookAt::OnDisable() {
  rest_.Sleep(*transform);
  MotionKitBehaviour::OnDisable();
}

// Built from the parent and not from the present rotation, so the limits are measured from the
// rest however far the thing has turned.
Quaternion LimitedLookAt::Rest() const {
  const auto parent = transform->Parent();
  return parent ? parent->Rotation() * rest_.rotation : rest_.rotation;
}

void LimitedLookAt::KitUpdate(float) {
  if (!lookTarget || !handle) return;
  const Quaternion rest = Rest();
  look_.target->value = lookTarget->Position();
  look_.SetFrame(transform->Position(), rest);
  look_.SolveFull();
  // A quarter turn about y takes z onto x, and lookRotation takes x to the target.
  const Quaternion look = look_.lookRotation * Quaternion::Euler({0, 90, 0});  // with its z
  const bool follows = Quaternion::Angle(rest, look) <= maxAngleDegrees;
  // With the default limits something 30 degrees aside turns it by 20, and something 45 degrees
  // aside sends it back to its rest.
  handle->targetRotation = follows ? Quaternion::RotateTowards(rest, look, maxStepDegrees) : rest;
  handle->localRotation = Quaternion::Inverse(rest) * handle->targetRotation;  // if it rests
}

/// What it follows, and how far it turns.
void LimitedLookAt::OnDrawGizmos() {
  constexpr float kAhead = Mathf::kPi / 2;
  // Drawn in the frame of the rest, so the sectors stand still while the thing turns.
  Gizmos::matrix = Matrix4x4::TRS(transform->Position(), Rest(), Vector3::One);
  for (const float degrees : {maxAngleDegrees, maxStepDegrees}) {
    const float angle = degrees * Mathf::kDeg2Rad;
    Gizmos::color = Color(1, 0.8f, 0.3f, 0.3f);
    KitDebugDraw::DrawFilledSector(16, 2, kAhead - angle, kAhead + angle);
  }
}

}  // namespace halvorn

/*
 * Adds a steady push to a spring or a body in each fixed step while enabled. Awake takes the
 * target from the same object if none was set, and FixedUpdate does nothing without one.
 */
#include "halvorn/animation/kit/Pushes.h"

#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/kit/SpringFollowers.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(FollowerPush, FIELDS(force, target))
DESCRIBE(SpringBodyPush, FIELDS(force, target))
DESCRIBE(RigidbodyPush, FIELDS(force, target))

void FollowerPush::Awake() {
  if (!target) target = GetComponent<SpringTargetFollower>();
}

void FollowerPush::FixedUpdate() {
  if (!target) return;
  const Vector3 push = transform->TransformVector(force) * TimeScaleUtility::StepShare();
  // A follower that drives a body reads the body's velocity instead of its own field, so the push
  // must go to the body.
  if (const auto body = target->Body())
    body->AddForce(push, ForceMode::VelocityChange);
  else
    target->velocity += push;
}

void SpringBodyPush::Awake() {
  if (!target) target = GetComponent<LocalPositionSpring>();
}

void SpringBodyPush::FixedUpdate() {
  if (target) target->velocity += force * TimeScaleUtility::StepShare();
}

void RigidbodyPush::Awake() {
  if (!target) target = GetComponent<Rigidbody>();
}

void RigidbodyPush::FixedUpdate() {
  // No StepShare here: the engine multiplies an acceleration by the step itself.
  if (target)
    target->AddForceAtPosition(transform->TransformVector(force), transform->Position(),
                               ForceMode::Acceleration);
}

}  // namespace halvorn

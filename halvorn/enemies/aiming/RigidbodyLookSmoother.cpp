/*
 * Each physics step either rotates the rigidbody towards the tracker's target or, with none, eases
 * the model's local rotation back to the one stored in Start.
 */
#include "halvorn/enemies/aiming/RigidbodyLookSmoother.h"

#include "engine/base/Time.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/TargetTracker.h"

namespace halvorn {

DESCRIBE(RigidbodyLookSmoother, FIELDS(tracker, model, returnRate, turnSpeed), NEEDS(Rigidbody),
         MUST_HAVE(tracker))

void RigidbodyLookSmoother::Start() {
  body_ = GetComponent<Rigidbody>();
  if (model) restRotation_ = model->transform->LocalRotation();
}

void RigidbodyLookSmoother::FixedUpdate() {
  const auto target = tracker ? tracker->CurrentTarget() : nullptr;
  if (!target) {
    if (model)
      model->transform->SetLocalRotation(Quaternion::Slerp(
          model->transform->LocalRotation(), restRotation_, returnRate * Time::fixedDeltaTime));
    return;
  }
  const Vector3 way = target->transform->Position() - transform->Position();
  // A zero vector gives no direction to look in, so the body then keeps its rotation. With
  // turnSpeed 2 and a step of 0.02 s it turns 0.04 degrees at most.
  if (body_ && way.SqrMagnitude() > 0)
    body_->SetRotation(Quaternion::RotateTowards(body_->Rotation(), Quaternion::LookRotation(way),
                                                 turnSpeed * Time::fixedDeltaTime));
}

}  // namespace halvorn

/*
 * Remembers at the start how far the connected body is from this object, and in each physics step
 * draws it back at a steady speed once it is too far off.
 */
#include "halvorn/enemies/great/walker/JointLeash.h"

#include "engine/base/Time.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(JointLeash, FIELDS(joint, stretchTolerance, pullSpeed))

void JointLeash::Start() {
  if (!joint) joint = GetComponent<Joint>();
  if (joint && joint->connectedBody)
    restLength_ = Vector3::Distance(joint->connectedBody->Position(), transform->Position());
}

void JointLeash::FixedUpdate() {
  const Ref<Rigidbody> body = joint ? joint->connectedBody : nullptr;
  if (!body) return;
  const Vector3 way = body->Position() - transform->Position();
  // With a rest length of 2 m and a tolerance of 0.5, it acts beyond 3 m.
  if (way.Magnitude() <= (stretchTolerance + 1) * restLength_) return;
  body->SetPosition(body->Position() - way.Normalized() * (pullSpeed * Time::fixedDeltaTime));
}

}  // namespace halvorn

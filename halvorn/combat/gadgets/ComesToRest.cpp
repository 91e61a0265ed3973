/*
 * Freezes the rotation of a body once its time to roll is over, then switches itself off.
 */
#include "halvorn/combat/gadgets/ComesToRest.h"

#include "engine/base/Time.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(ComesToRest, FIELDS(rollTime, upright))

void ComesToRest::Start() { startTime_ = Time::time; }

void ComesToRest::FixedUpdate() {
  // The cosine of its tilt: it may lean by about 37 degrees.
  constexpr float kUp = 0.8f;
  if (Time::time - startTime_ < rollTime || (upright && transform->Up().y < kUp)) return;
  if (const auto body = GetComponent<Rigidbody>()) body->SetConstraints(Rigidbody::kFreezeRotation);
  SetEnabled(false);
}

}  // namespace halvorn

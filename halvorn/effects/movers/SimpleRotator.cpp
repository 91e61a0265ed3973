/*
 * Turns the object by axis, speed and frame time while rotating is set. Stop zeroes speed_ alone,
 * so Resume can take it back from baseSpeed.
 */
#include "halvorn/effects/movers/SimpleRotator.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SimpleRotator, FIELDS(axis, baseSpeed, localSpace, rotating),
         CALLS(Stop, Resume, SetSpeed, SetBaseSpeed, EnableRotation, DisableRotation),
         MUST_HAVE(axis))

void SimpleRotator::Stop() {
  if (enabled()) speed_ = 0;
}

void SimpleRotator::RotateStep() {
  transform->Rotate(axis * (speed_ * Time::deltaTime), !localSpace);
}

void SimpleRotator::Update() {
  if (rotating) RotateStep();
}

}  // namespace halvorn

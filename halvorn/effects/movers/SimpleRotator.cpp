#include "halvorn/effects/movers/SimpleRotator.h"

#include "engine/base/AtStart.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/ObjectReader.h"

namespace halvorn {

DESCRIBE(SimpleRotator, FIELDS(axis, baseSpeed, localSpace, rotating),
         CALLS(Stop, Resume, SetSpeed, SetBaseSpeed, EnableRotation, DisableRotation))

static std::string WhyItStands(const Component& component) {
  const auto* rotator = dynamic_cast<const SimpleRotator*>(&component);
  return rotator && rotator->axis == Vector3::Zero
             ? "SimpleRotator can't do without \"axis\", in degrees a second"
             : "";
}
AT_START(AlsoCheck(&WhyItStands));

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

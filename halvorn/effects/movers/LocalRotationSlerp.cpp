#include "halvorn/effects/movers/LocalRotationSlerp.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(LocalRotationSlerp, FIELDS(damping, frequency), CALLS(SetTarget, ReturnToRest))

void LocalRotationSlerp::SetTarget(Ref<Transform> target, float duration) {
  start_ = transform->LocalRotation();
  target_ = target ? target->LocalRotation() : Quaternion::Identity;
  timeLeft_ = time_ = std::max(duration, 1e-5f);
  spring_ = {};
}

void LocalRotationSlerp::Update() {
  if (!IsRunning()) return;
  timeLeft_ = std::max(timeLeft_ - Time::deltaTime, 0.f);
  spring_.Step(damping, frequency, Time::deltaTime);
  // A slow spring is hurried on in the end, or the rest of its way would be a leap.
  const float passed = 1 - timeLeft_ / time_;
  const float progress = Mathf::Lerp(spring_.progress, 1, passed * passed * passed);
  transform->SetLocalRotation(IsRunning() ? Quaternion::SlerpUnclamped(start_, target_, progress)
                                          : target_);
}

}  // namespace halvorn

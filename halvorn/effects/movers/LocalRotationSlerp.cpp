#include "halvorn/effects/movers/LocalRotationSlerp.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(LocalRotationSlerp, FIELDS(damping, frequency), CALLS(SetTarget, ReturnToRest))

void LocalRotationSlerp::SetTarget(Ref<Transform> target, float duration) {
  start_ = transform->LocalRotation();
  target_ = target ? target->LocalRotation() : Quaternion::Identity;
  timeLeft_ = std::max(duration, 1e-5f);
  progress_ = velocity_ = 0;
}

/// An implicit step: it stays steady however long a frame takes.
void LocalRotationSlerp::Step(float seconds) {
  const float pull = frequency * frequency * seconds, reach = pull * seconds;
  const float drag = 1 + 2 * seconds * damping * frequency, scale = 1 / (drag + reach);
  const float before = progress_;
  progress_ = (drag * before + seconds * velocity_ + reach) * scale;
  velocity_ = (velocity_ + pull * (1 - before)) * scale;
}

void LocalRotationSlerp::Update() {
  if (!IsRunning()) return;
  timeLeft_ = std::max(timeLeft_ - Time::deltaTime, 0.f);
  Step(Time::deltaTime);
  transform->SetLocalRotation(IsRunning() ? Quaternion::SlerpUnclamped(start_, target_, progress_)
                                          : target_);
}

}  // namespace halvorn

/*
 * Begin notes the start and resets the spring; Update blends by its progress, and sets the target
 * itself in the last frame.
 */
#include "halvorn/effects/movers/SpringSlide.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SpringSlide, FIELDS(dampingRatio, frequency, slideHeight, linkedDriver), CALLS(Begin))

void SpringSlide::Begin(float seconds) {
  start_ = transform->LocalPosition();
  target_ = {0, slideHeight, 0};
  remaining_ = seconds;
  spring_ = {};
}

void SpringSlide::Update() {
  if (!IsRunning()) return;
  remaining_ -= Time::deltaTime;
  spring_.Step(dampingRatio, frequency, Time::deltaTime);
  // Progress above 1 overshoots: from 0 to 2, a progress of 1.2 gives 2.4.
  transform->SetLocalPosition(IsRunning() ? start_ + (target_ - start_) * spring_.progress
                                          : target_);
}

}  // namespace halvorn

/*
 * Begin fixes the two sizes, and Update eases between them until the duration is over, then
 * destroys the object or just the component. An EffectRelay hands in a startScale from its Start
 * and calls Begin through Trigger.
 */
#include "halvorn/effects/movers/ScaleDownAndDestroy.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(ScaleDownAndDestroy,
         FIELDS(targetScale, duration, playOnEnable, scaleFromTarget, destroyObject), CALLS(Begin))
DESCRIBE(EffectRelay, FIELDS(scaleTarget, shrinkTarget, startSize), CALLS(Trigger),
         MUST_HAVE(shrinkTarget))

void ScaleDownAndDestroy::OnEnable() {
  if (playOnEnable || scaleFromTarget) Begin();
}

void ScaleDownAndDestroy::Begin() {
  // running_ isn't cleared again, so a second Begin changes nothing and can't swap the sizes back.
  if (std::exchange(running_, true)) return;
  // Swaps the ends: with a targetScale of 0 and an own size of 2, it grows from 0 to 2.
  if (scaleFromTarget)
    startScale = std::exchange(targetScale, transform->LocalScale());
  else if (startScale == Vector3::Zero)
    startScale = transform->LocalScale();
  transform->SetLocalScale(startScale);
}

void ScaleDownAndDestroy::Update() {
  if (!running_) return;
  elapsed_ += Time::deltaTime;
  if (elapsed_ < duration) {
    const float part = TweenUtility::EaseInOutCubic(elapsed_, 0, 1, duration);
    transform->SetLocalScale(Vector3::Lerp(startScale, targetScale, part));
    return;
  }
  transform->SetLocalScale(targetScale);
  destroyObject ? Destroy(gameObject) : Destroy(this);
}

void EffectRelay::ApplyStartScale() {
  if (scaleTarget) scaleTarget->startScale = Vector3::One * startSize;
}
void EffectRelay::Trigger() {
  if (shrinkTarget) shrinkTarget->Begin();
}

}  // namespace halvorn

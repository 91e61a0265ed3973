/*
 * Eases the scale between scaleB_, taken in Start, and scaleA, leg after leg with a pause between.
 * Legs and pauses share elapsed_, and what is left over is carried on, so that long frames don't
 * stretch the rhythm. TimedDetach stands apart and lets go of its parent once.
 */
#include "halvorn/effects/movers/ScalePingPong.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(ScalePingPong, FIELDS(scaleA, halfPeriod, pause, loop, detachWhileScaling), CALLS(Restart))
DESCRIBE(TimedDetach, FIELDS(delay))

void ScalePingPong::Start() { scaleB_ = transform->LocalScale(); }

void ScalePingPong::Restart() {
  running_ = toA_ = true;
  pausing_ = false;
  elapsed_ = 0;
}

void ScalePingPong::Update() {
  if (!running_) return;
  elapsed_ += Time::deltaTime;
  if (pausing_) {
    if (elapsed_ <= pause) return;
    pausing_ = false;
    elapsed_ -= pause;
    return;
  }
  const Vector3 from = toA_ ? scaleB_ : scaleA, to = toA_ ? scaleA : scaleB_;
  if (elapsed_ <= halfPeriod)
    return Apply(Vector3::Lerp(from, to, TweenUtility::EaseInOutQuad(elapsed_, 0, 1, halfPeriod)));
  Apply(to);
  toA_ = !toA_;
  elapsed_ -= halfPeriod;
  pausing_ = true;
  // Without loop it ends after one leg, at scaleA, until Restart.
  running_ = loop;
}

void ScalePingPong::Apply(Vector3 scale) {
  const auto parent = transform->Parent();
  if (!parent || !detachWhileScaling) return transform->SetLocalScale(scale);
  // Without a parent the local scale is the one in the world, so it is taken off, scaled and hung
  // back.
  transform->SetParent(nullptr);
  transform->SetLocalScale(scale);
  transform->SetParent(parent);
}

void TimedDetach::Start() {
  detachTime_ = Time::time + delay;
  if (delay <= 0) Detach();
}

void TimedDetach::Update() {
  if (Time::time > detachTime_) Detach();
}

void TimedDetach::Detach() {
  transform->SetParent(nullptr);
  Destroy(this);
}

}  // namespace halvorn

/*
 * Blends the rotation from from_ to to_ by a timer, rests, then picks the next pair of ends. The
 * timer runs on frame time multiplied by weight_, so the weight is the pace of delay, swing and
 * pause alike. At 0 everything freezes where it is, and Fade changes the pace without a jump in
 * the pose.
 */
#include "halvorn/effects/movers/RotationWobble.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(RotationWobble,
         FIELDS(amplitude, randomAmount, swingTime, pauseTime, startDelay, useLocal),
         CALLS(Stop, Reset, SetWeight), MUST_HAVE(amplitude))

Quaternion RotationWobble::GetRotation() const {
  return useLocal ? transform->LocalRotation() : transform->Rotation();
}

void RotationWobble::SetRotation(Quaternion rotation) {
  useLocal ? transform->SetLocalRotation(rotation) : transform->SetRotation(rotation);
}

void RotationWobble::Start() {
  rest_ = from_ = GetRotation();
  to_ = Quaternion::Euler(amplitude);
  delayLeft_ = startDelay;
}

void RotationWobble::Update() {
  timer_ += Time::deltaTime * weight_;
  if (delayLeft_ > 0) {
    if (delayLeft_ < timer_) delayLeft_ = timer_ = 0;
  } else if (pausing_) {
    if (timer_ <= pauseTime) return;
    pausing_ = false;
    timer_ -= pauseTime;
  } else if (timer_ > swingTime) {
    SetRotation(to_);
    ChooseNextSwing();
    pausing_ = true;
  } else {
    SetRotation(Quaternion::Lerp(from_, to_, swingTime > 0 ? timer_ / swingTime : 1));
  }
}

void RotationWobble::ChooseNextSwing() {
  const Quaternion far = Quaternion::Euler(amplitude);
  // The time left over counts towards the pause: with a swingTime of 1, a timer of 1.02 leaves
  // 0.02.
  timer_ -= swingTime;
  from_ = towardsFar_ ? far : rest_;
  towardsFar_ = !towardsFar_;
  to_ = towardsFar_ ? far : rest_;
  // A random swing starts from the rotation just set and doesn't aim for rest_; the first swing
  // still goes to the full amplitude.
  if (!randomAmount) return;
  from_ = GetRotation();
  to_ = Quaternion::Euler(amplitude * Looks::Chance().value());
}

void RotationWobble::Stop() {
  if (!enabled()) return;
  // A fade still running would write its own weight over the zero.
  StopAllCoroutines();
  weight_ = 0;
}

void RotationWobble::Reset() {
  StopAllCoroutines();
  weight_ = 1;
}

void RotationWobble::FadeWeight(float target) {
  if (gameObject->activeInHierarchy())
    StartCoroutine(Fade(target));
  else  // nobody sees it
    weight_ = target;
}

/// The last one wins.
Routine RotationWobble::Fade(float target) {
  constexpr float kTime = 0.4f;  // seconds
  const float start = weight_;
  // A newer fade raises fades_; the older one then finds another number and leaves before it
  // writes the weight again.
  const int own = ++fades_;
  for (float elapsed = 0; elapsed < kTime; elapsed += Time::deltaTime) {
    weight_ = TweenUtility::EaseOutCubic(elapsed, start, target - start, kTime);
    co_await NextFrame();
    if (own != fades_) co_return;
  }
  weight_ = target;
}

}  // namespace halvorn

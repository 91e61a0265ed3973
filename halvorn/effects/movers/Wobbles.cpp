/*
 * Sways rotations and positions on cosine waves, swings targets open and shut by an angle, and
 * grows a scale steadily. The wobbles work from the start pose taken in Awake plus a Wave, so
 * errors don't add up; the smooth rotation and the growth build on the present pose instead.
 * OnEnable goes back to the start, except for a smooth rotation.
 */
#include "halvorn/effects/movers/Wobbles.h"

#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(RandomRotationWobble,
         FIELDS(amplitude, frequency, randomYaw, randomiseOnReset, additive, smooth))
DESCRIBE(RandomPositionWobble,
         FIELDS(amplitude, frequency, timeOffset, upOffset, randomiseOnReset, additive))
DESCRIBE(YawSwingTween, FIELDS(targets, duration, angle, eulerAngles), CALLS(Open, Close),
         MUST_HAVE(targets, angle))
DESCRIBE(FixedStepScaleGrowth, FIELDS(rate))

/// An axis without a frequency stands still.
static Vector3 Wave(Vector3 frequency, Vector3 amplitude, double time) {
  const auto wave = [&](float f, float a) {
    // The cosine of 0 is 1, so without this case a frequency of 0 would push the axis out by its
    // whole amplitude.
    return f != 0 ? static_cast<float>(std::cos(time * f)) * a : 0;
  };
  return {wave(frequency.x, amplitude.x), wave(frequency.y, amplitude.y),
          wave(frequency.z, amplitude.z)};
}

void RandomRotationWobble::Awake() {
  startAngles_ = transform->EulerAngles();
  // Beside a SmoothMotion it sways in FixedUpdate instead of Update; the flag lets just one of the
  // two call Sway.
  inSteps_ = bool(GetComponent<SmoothMotion>());
}

void RandomRotationWobble::OnEnable() {
  if (!smooth) transform->SetEulerAngles(startAngles_);
  if (randomiseOnReset) randomYaw = Looks::Chance().value();
}

void RandomRotationWobble::Update() {
  if (!inSteps_) Sway();
}

void RandomRotationWobble::FixedUpdate() {
  if (inSteps_) Sway();
}

void RandomRotationWobble::Sway() {
  const Vector3 offset = Wave(frequency, amplitude, Time::exactTime);
  const Vector3 middle = startAngles_ + Vector3::Up * randomYaw;
  // Additive turns by the offset about the already turned axes; the other two add it to the
  // angles. The smooth one goes a share of deltaTime towards the goal, 2 percent at 0.02 seconds.
  if (additive)
    transform->SetRotation(Quaternion::Euler(middle) * Quaternion::Euler(offset));
  else if (smooth)
    transform->SetRotation(Quaternion::Lerp(transform->Rotation(),
                                            Quaternion::Euler(middle + offset), Time::deltaTime));
  else
    transform->SetEulerAngles(middle + offset);
}

void RandomPositionWobble::Awake() { startPosition_ = transform->Position(); }

void RandomPositionWobble::OnEnable() {
  transform->SetPosition(startPosition_);
  if (randomiseOnReset) timeOffset = Looks::Chance().value();
}

void RandomPositionWobble::Update() {
  const Vector3 offset = Wave(frequency, amplitude, Time::exactTime + timeOffset);
  transform->SetPosition(startPosition_ + Vector3::Up * upOffset +
                         (additive ? transform->Rotation() * offset : offset));
}

/// Halfway it turns back from where it is.
void YawSwingTween::Swing(bool opening) {
  if (std::exchange(opening_, opening) == opening) return;
  // Mirrors the time already spent: turned back at 0.3 of 1 second, it goes on from 0.7, where 1 -
  // part gives the same angle because the curve is symmetric.
  elapsed_ = running_ ? duration - elapsed_ : 0;
  running_ = true;
}

void YawSwingTween::Update() {
  if (!running_) return;
  elapsed_ += Time::deltaTime;
  running_ = elapsed_ < duration;
  // The last frame takes exactly 1, so it ends on the full angle or on 0.
  const float part = running_ ? TweenUtility::Ease01(elapsed_ / duration, Easing::InOutCubic) : 1;
  eulerAngles.y = angle * (opening_ ? part : 1 - part);
  for (Transform& target : Alive(targets)) target.SetLocalEulerAngles(eulerAngles);
}

void FixedStepScaleGrowth::Awake() { startScale_ = transform->LocalScale(); }

void FixedStepScaleGrowth::OnEnable() { transform->SetLocalScale(startScale_); }

/// As fast as in fixed steps, but in each frame: it may spread right before his eye.
void FixedStepScaleGrowth::Update() {
  transform->SetLocalScale(transform->LocalScale() + Vector3::One * (Time::deltaTime * rate));
}

}  // namespace halvorn

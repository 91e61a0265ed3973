/*
 * Each class moves its own transform in Update, independently of the others. Where a start pose or
 * a timer is needed, Start or Awake sets it, and the classes with OnSpawned can run Start again
 * from there. Some add a step to the present pose; others compute it from a stored one and so
 * overwrite whatever else moved the object.
 */
#include "halvorn/effects/movers/SmallMovers.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(RandomAxisSpinner, FIELDS(spinDelay, targetRate, rampTime), MUST_HAVE(targetRate))
DESCRIBE(PingPongMover, FIELDS(otherPoint, travelTime, holdTime, useLocal))
DESCRIBE(ForwardMover, FIELDS(startSpeed, endSpeed, rampTime, delay, detachOnRamp, detachables),
         CALLS(DetachAll))
DESCRIBE(SpinPulse, FIELDS(spinSpeed, pulseFrequency, pulseAmplitude))
DESCRIBE(CircleMotion, FIELDS(radius, frequency), MUST_HAVE(radius, frequency))
DESCRIBE(SmoothLocalReturn, FIELDS(speed, returnPosition, returnRotation), MUST_HAVE(speed))
DESCRIBE(WrapAroundScroller, FIELDS(speed, farEnd, smallest, largest))

void RandomAxisSpinner::Start() {
  timer_ = 0;
  axis_ = Looks::Chance().onUnitSphere();
}

void RandomAxisSpinner::Update() {
  timer_ += Time::deltaTime;
  // Negative until the delay is over, then the time into the ramp: with a spinDelay of 2, a timer
  // of 2.5 gives 0.5.
  const float turning = timer_ - spinDelay;
  if (turning <= 0) return;
  const float rate = turning < rampTime
                         ? TweenUtility::EaseInOutCubic(turning, 0, targetRate, rampTime)
                         : targetRate;
  transform->Rotate(axis_, rate * Time::deltaTime * Mathf::kRad2Deg, true);
}

void PingPongMover::Start() {
  reversed_ = holding_ = false;
  progress_ = 0;
  startPoint_ = useLocal ? transform->LocalPosition() : transform->Position();
}

void PingPongMover::Update() {
  // The lower bound keeps a travelTime or holdTime of zero from dividing by zero.
  progress_ += Time::deltaTime / Mathf::Max(holding_ ? holdTime : travelTime, 1e-5f);
  if (progress_ > 1) {
    progress_ = 0;
    // The direction flips on arrival, not after the rest. With a holdTime of zero holding_ stays
    // false, and the way back follows directly.
    if (!holding_) reversed_ = !reversed_;
    holding_ = !holding_ && holdTime > 0;
  } else if (!holding_) {
    const float share = TweenUtility::Ease01(progress_, Easing::InOutCubic);
    const Vector3 place = Vector3::Lerp(otherPoint, startPoint_, reversed_ ? 1 - share : share);
    useLocal ? transform->SetLocalPosition(place) : transform->SetPosition(place);
  }
}

void ForwardMover::Start() {
  timer_ = 0;
  ramping_ = delay <= 0;
}

void ForwardMover::DetachAll() {
  for (GameObject& object : Alive(detachables)) object.transform->SetParent(nullptr);
}

void ForwardMover::Update() {
  // After the delay timer_ starts over as the clock of the ramp, which begins in this same frame.
  if (!ramping_ && (timer_ += Time::deltaTime) > delay) {
    ramping_ = true;
    timer_ = 0;
  }
  float speed = startSpeed;
  // With a rampTime of zero this branch is skipped, and endSpeed holds at once.
  if (ramping_ && timer_ < rampTime) {
    if (detachOnRamp) transform->SetParent(nullptr);
    timer_ = Mathf::Min(timer_ + Time::deltaTime, rampTime);
    speed = TweenUtility::EaseInOutCubic(timer_, startSpeed, endSpeed - startSpeed, rampTime);
  } else if (ramping_) {
    speed = endSpeed;
  }
  transform->Translate(Vector3::Forward * (speed * Time::deltaTime));
}

void SpinPulse::Awake() { baseScale_ = transform->LocalScale(); }

void SpinPulse::Update() {
  transform->Rotate(Vector3::Forward, spinSpeed * Time::deltaTime);
  const float beat = std::sin(Time::exactTime * pulseFrequency) * pulseAmplitude;
  // Only the z scale beats, and about the size from Awake, so nothing adds up over the frames.
  transform->SetLocalScale(baseScale_ + Vector3::Forward * beat);
}

void CircleMotion::Update() {
  // The angle comes from the common clock, so circles of one frequency keep in step whenever they
  // began.
  const double angle = Time::exactTime * frequency;
  transform->SetPosition(startPosition_ + Vector3(std::sin(angle), 0, std::cos(angle)) * radius);
}

void SmoothLocalReturn::Start() {
  restPosition_ = transform->LocalPosition();
  restRotation_ = transform->LocalRotation();
}

/// Its pool puts the thing itself somewhere else; what hangs on that goes on finding back.
void SmoothLocalReturn::OnSpawned() {
  if (GetComponent<PooledObject>()) StartAgain();
}

void SmoothLocalReturn::Update() {
  // A share of what is left, so it slows as it gets near: at a speed of 5 and 0.02 seconds a
  // frame, it goes a tenth of the remaining way.
  const float share = speed * Time::deltaTime;
  if (returnPosition)
    transform->SetLocalPosition(Vector3::Lerp(transform->LocalPosition(), restPosition_, share));
  if (returnRotation)
    transform->SetLocalRotation(
        Quaternion::Slerp(transform->LocalRotation(), restRotation_, share));
}

void WrapAroundScroller::Update() {
  Vector3 place = transform->Position() + Vector3::Back * (speed * Time::deltaTime);
  // Only z jumps to the far end; x and y stay, so it comes back in the same lane.
  if (place.z < -farEnd) {
    place.z = farEnd;
    transform->SetRotation(Looks::Chance().rotation());
    transform->SetLocalScale(Vector3::One *
                             static_cast<float>(Looks::Chance().Range(smallest, largest)));
  }
  transform->SetPosition(place);
}

}  // namespace halvorn

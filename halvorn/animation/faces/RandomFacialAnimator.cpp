/*
 * Keeps a face moving by blinking through a blend shape and by turning its eyes, either to random
 * points or after a target. Start settles which of the two the eyes do, and Update then runs two
 * separate timers, each with its own jitter. A blink runs as a routine over several frames, with
 * blinking_ both keeping out a second one and telling a running one to stop. Following needs the
 * rest rotations, which are taken only a moment after the object is enabled.
 */
#include "halvorn/animation/faces/RandomFacialAnimator.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

DESCRIBE(RandomFacialAnimator,
         FIELDS(eyes, faceRenderer, blinkShapeName, lookTarget, randomLook, followTarget,
                blinkEnabled, lookInterval, maxLookAngle, maxEyeDeviation, blinkInterval,
                blinkSpeed, closedHoldTime, closedWeight, openWeight, eyeRotationOffset,
                lookFrameForward),
         CALLS(Blink))

float RandomFacialAnimator::Jitter() { return Looks::Chance().Range(-1.f, 1.f); }

void RandomFacialAnimator::Start() {
  // Other methods index the first two eyes directly, so with fewer both kinds of looking are
  // switched off here.
  if (eyes.size() < 2 || !eyes[0] || !eyes[1])
    randomLook = followTarget = false;
  else if (randomLook)
    CreateLookRig();
  else
    followTarget = bool(lookTarget);
  FindBlinkShape();
  blinkJitter_ = Jitter();
  // Keeps the difference between the two, and with it the number of steps in BlinkRoutine, from
  // going below 0.
  closedWeight = std::max(closedWeight, openWeight);
}

void RandomFacialAnimator::OnEnable() {
  constexpr float kPosed = 0.3f;  // seconds; by then whatever poses the head has done so
  restTime_ = Time::time + kPosed;
}

void RandomFacialAnimator::FindBlinkShape() {
  if (blinkShapeName.empty()) return;
  blinkShapeIndex_ = faceRenderer ? faceRenderer->FindBlendShape(blinkShapeName) : -1;
  if (blinkShapeIndex_ >= 0) return SetLids(openWeight);
  Log::Info(Text("Nothing to blink with: there is no shape \"", blinkShapeName, '"'), this);
  blinkEnabled = false;
}

void RandomFacialAnimator::Update() {
  const float now = Time::time;
  // Comes before the eyes are turned in this frame, and happens once; enabling the object again
  // doesn't repeat it.
  if (!knowsRest_ && now > restTime_) CaptureRestRotations();
  // With an interval of 3 and a jitter of -0.5 the next blink comes after 2.5 seconds.
  if (blinkEnabled && now - (blinkJitter_ + lastBlinkTime_) > blinkInterval) {
    Blink();
    lastBlinkTime_ = now;
    blinkJitter_ = Jitter();
  }
  if (randomLook && now - (lookJitter_ + lastLookTime_) > lookInterval) {
    LookAround();
    lastLookTime_ = now;
    lookJitter_ = Jitter();
  } else if (followTarget && lookTarget) {
    FollowTarget();
  }
}

/// Routines end with their object; its eyes must not stay shut.
void RandomFacialAnimator::OnDisable() {
  // The shape keeps its last weight, so it has to be opened here.
  if (blinking_) SetLids(openWeight);
  blinking_ = false;
}

// ---- Lids --------------------------------------------------------------------------------------

void RandomFacialAnimator::Blink() {
  if (!blinking_) StartCoroutine(BlinkRoutine());
}

void RandomFacialAnimator::SetLids(float weight) {
  if (faceRenderer) faceRenderer->SetBlendShapeWeight(blinkShapeIndex_, weight * 100);
}

Routine RandomFacialAnimator::BlinkRoutine() {
  blinking_ = true;
  // It is a divisor below, hence the lower limit.
  const float frame = std::max(Time::deltaTime, 0.001f);  // 0 while the game is halted
  const float rampTime = 0.1f / (blinkSpeed * 3 + 0.01f);
  // With the defaults and 60 frames a second, rampTime is 0.1 / 2.11 = 0.047 and this gives 3
  // steps. With 0 steps both loops are skipped, so nothing is divided by 0.
  const int steps = Mathf::RoundToInt((closedWeight - openWeight) * rampTime / frame);
  for (int i = 0; i < steps && blinking_; ++i) {
    SetLids(Mathf::Lerp(openWeight, closedWeight, static_cast<float>(i) / steps));
    if (i % 2 == 0) co_await Seconds(frame);
  }
  // The loop ends one step short, at 2/3 of the way for 3 steps, so the full weight is set here.
  SetLids(closedWeight);
  co_await Seconds(closedHoldTime);
  for (int i = 0; i < steps && blinking_; ++i) {
    SetLids(Mathf::Lerp(closedWeight, openWeight, static_cast<float>(i) / steps));
    if (i % 2 == 0) co_await Seconds(frame);
  }
  SetLids(openWeight);
  blinking_ = false;
}

// ---- Eyes --------------------------------------------------------------------------------------

void RandomFacialAnimator::CaptureRestRotations() {
  knowsRest_ = true;
  for (std::size_t i = 0; i < std::min<std::size_t>(eyes.size(), 2); ++i)
    if (eyes[i]) restEyeRotations_[i] = eyes[i]->LocalRotation();
}

void RandomFacialAnimator::CreateLookRig() {
  followTarget = false;
  // Hangs on the parent of the eyes and so moves with the head; a point before it keeps its
  // direction relative to the face.
  const Ref<Transform> centre =
      GameObject::Create("Between the eyes", eyes[0]->Parent())->transform;
  centre->SetPosition((eyes[0]->Position() + eyes[1]->Position()) / 2);
  centre->SetForward(transform->TransformDirection(lookFrameForward));
  lookPoint_ = GameObject::Create("Looks here", centre)->transform;
}

void RandomFacialAnimator::LookAround() {
  if (!eyes[0] || !eyes[1]) return;
  // randomLook may have been switched on after Start.
  if (!lookPoint_) CreateLookRig();
  const auto aside = [this] {
    // The point lies at a distance of 1, so the tangent is the way aside: 20 degrees make 0.364.
    // maxLookAngle has to stay below 90.
    return std::tan(Looks::Chance().Range(-maxLookAngle, maxLookAngle) * Mathf::kDeg2Rad);
  };
  const float x = aside(), y = aside();
  lookPoint_->SetLocalPosition({x, y, 1});
  TurnEyes(*lookPoint_);
}

void RandomFacialAnimator::TurnEyes(const Transform& target) {
  eyes[0]->LookAt(target.Position());
  // After LookAt, which sets the whole rotation and would wipe out an earlier offset.
  eyes[0]->Rotate(eyeRotationOffset);
  // The second eye copies the first, so both look in parallel even at something near.
  eyes[1]->SetLocalRotation(eyes[0]->LocalRotation());
}

void RandomFacialAnimator::FollowTarget() {
  if (!eyes[0] || !eyes[1]) return;
  if (!knowsRest_) return;  // eyes that have turned would be it
  const Quaternion rest = restEyeRotations_[0];
  TurnEyes(*lookTarget);
  const Quaternion now = eyes[0]->LocalRotation();
  const float angle = Quaternion::Angle(rest, now);
  if (angle <= maxEyeDeviation) return;
  // Goes back to that share of the way from rest: with a limit of 10 and an angle of 40 it is a
  // quarter. Both eyes use the rest of the first, as TurnEyes gave them the same rotation.
  for (const Ref<Transform>& eye : eyes)
    eye->SetLocalRotation(Quaternion::Lerp(rest, now, maxEyeDeviation / angle));
}

}  // namespace halvorn

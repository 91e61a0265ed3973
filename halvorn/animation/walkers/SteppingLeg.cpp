#include "halvorn/animation/walkers/SteppingLeg.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/Describe.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/motion/MotionDebugLog.h"
#include "halvorn/util/motion/VectorOps.h"

namespace halvorn {

RECORD(SteppingLeg, keepHipOffset, hipOffset, footOffset, strideScale, liftHeight, liftDelay,
       swingDuration, minFootSpeed, holdTarget, rejectHighTargets, maxStepRise)

bool SteppingLeg::Reaches(Vector3 point) const {
  return Vector3::Distance(point, hipPosition) <= legLength;
}

/// A leg that stands out from its body never comes below it, where its knee would turn over.
Vector3 SteppingLeg::KeepOut(Vector3 point) const {
  constexpr float kNearest = 0.6f, kUpright = 0.25f;  // of the way out to its rest; in legs
  const Vector3 out = SpatialMath::Flatten(restFoot - hipPosition);
  const float far = out.Magnitude();
  if (far < kUpright * legLength) return point;
  const float away = Vector3::Dot(point - hipPosition, out / far);
  return point + out / far * std::max(0.f, far * kNearest - away);
}

/// Where it is held while there is nothing to stand on. In a leap it trails behind, and then
/// reaches ahead for the ground.
Vector3 SteppingLeg::HeldPlace() const {
  constexpr float kFast = 3;                    // metres per second, up or down
  constexpr float kHeld = 0.6f, kReach = 0.2f;  // shares of the way to its rest
  constexpr float kTrail = 0.25f;               // in legs
  const float rise = Mathf::Clamp(trailed_.y / kFast, -1.f, 1.f);
  const Vector3 ahead = SpatialMath::Flatten(trailed_).Normalized();
  return Vector3::Lerp(hipPosition, restFoot, kHeld - kReach * std::min(rise, 0.f)) -
         ahead * (rise * kTrail * legLength);
}

/// Whether there is something below its target that it can stand on, or can by the time it is down.
bool SteppingLeg::Lands() const {
  return !leaps && targetFound_ && Reaches(stepTarget + Vector3::Up * (fall * swing_));
}

bool SteppingLeg::IsTooHigh(Vector3 point) const {
  constexpr float kUneven = 0.01f;  // metres; no floor is quite flat
  return rejectHighTargets && point.y - stoodHeight_ > maxStepRise * scale + kUneven;
}

/// To where it stood.
void SteppingLeg::StepBack(Vector3 high) {
  barrier_ = high;
  barredWay = SpatialMath::Flatten(high - liftPosition_).Normalized();
  stepTarget = liftPosition_;
  targetGround_ = ground_;
  targetNormal_ = Vector3::Up;
}

/// Brings the target down to what lies below it; `start` is the height to look from.
void SteppingLeg::FindGround(float start) {
  const Vector3 found = groundProbe->Probe(VectorOps::WithY(stepTarget, start), Vector3::Up);
  targetFound_ = groundProbe->hasHit;
  if (!targetFound_) return;
  if (IsTooHigh(found)) return StepBack(found);
  stepTarget = found;
  targetGround_ = groundProbe->ground;
  targetNormal_ = groundProbe->groundNormal;
}

/// How it is turned when it stands on its target.
Quaternion SteppingLeg::Sole() const {
  const Vector3 up = targetFound_ ? targetNormal_ : Vector3::Up;
  return Quaternion::FromToRotation(Vector3::Up, up) * frameRotation;
}

void SteppingLeg::SupportUpdate(Vector3 moving, Vector3 catching) {
  constexpr float kShortest = 0.06f;  // seconds; none at all, and it never stands
  constexpr float kCreep = 0.05f;     // metres per second: slower has no direction to speak of
  // It has to be back before the body has gone on by a stride.
  const float speed = std::max({moving.Magnitude(), fall, minFootSpeed, 0.01f});
  const float slowest = std::max(swingDuration, kShortest);
  swing_ = Mathf::Clamp(1.4f * StrideRadius() / speed, slowest / 3, slowest) / haste;
  if (leaps) stoodHeight_ = restFoot.y;
  if (leaps || SpatialMath::Flatten(restFoot - barrier_).Magnitude() > legLength) barredWay = {};
  const Vector3 ahead = VectorOps::ClampLength(moving / kCreep, 1);
  const Vector3 lag = planted ? SpatialMath::Flatten(restFoot - footPosition) : liftOffset_;
  const float remaining = planted ? swing_ : swing_ * (1 - swingProgress);
  // It lands as far ahead of its rest as it was behind when it was lifted.
  const Vector3 offset = ahead * std::max(0.f, Vector3::Dot(lag, ahead)) + catching;
  const bool comesDown = !planted && swingProgress == 1 && Lands();  // the body may go on meanwhile
  if (!comesDown) {
    stepTarget = restFoot;
    if (!holdTarget)
      stepTarget =
          KeepOut(restFoot + VectorOps::ClampLength(offset, StrideRadius())) + moving * remaining;
    const float aside = Vector3::Dot(stepTarget - otherFootPosition, sideAxis);
    if (avoidOtherFoot && aside < 0) stepTarget -= sideAxis * (aside * 1.1f);
    if (!planted) FindGround(hipPosition.y);
  }
  const float away = std::min(SpatialMath::Flatten(footPosition - restFoot).Magnitude(),
                              SpatialMath::Flatten(footPosition - stepTarget).Magnitude());
  stepNeed = std::min(away / StrideRadius(), 10.f);
}

float SteppingLeg::GaitPhase() const {
  const float passed =
      planted ? std::min(plantedTime, stoodTime_) : stoodTime_ + swingProgress * swing_;
  return passed / (stoodTime_ + swing_);
}

void SteppingLeg::Lift() {
  planted = false;
  stoodTime_ = plantedTime;
  stoodHeight_ = footPosition.y;
  swingProgress = timeSinceLift = folded_ = 0;
  trailed_ = {};
  liftPosition_ = footPosition;
  landing_ = stepTarget;
  liftOffset_ = SpatialMath::Flatten(restFoot - footPosition);
  if (history) history->SetCurrentValue(MotionChannels::kLift, 1);
}

void SteppingLeg::Plant() {
  planted = true;
  plantedTime = folded_ = 0;
  footPosition = stepTarget;
  ground_ = targetGround_;
  if (ground_) placeOnGround_ = ground_->InverseTransformPoint(footPosition);
}

void SteppingLeg::Reset(Vector3 place) {
  MotionDebugLog::Log("a leg", "is put down");
  constexpr float kAbove = 0.5f;  // metres; whoever lies there has his hips on the ground
  planted = false;
  swingProgress = 1;
  timeSinceLift = liftDelay;
  folded_ = 0;
  footVelocity = {};
  stepTarget = place;
  stoodHeight_ = hipPosition.y + kAbove;
  FindGround(stoodHeight_);
  footPosition = liftPosition_ = landing_ = stepTarget;
  groundAlignRotation = Sole();
  if (targetFound_ && Reaches(stepTarget)) Plant();
}

void SteppingLeg::GoOnFrom(Vector3 place) {
  constexpr float kHangs = 0.1f;  // lengths above the ground
  Reset(place);
  if (Vector3::Distance(place, footPosition) < kHangs * legLength) return;
  planted = false;
  swingProgress = 0;
  footPosition = liftPosition_ = place;
}

bool SteppingLeg::IsLeftBehind() const {
  constexpr float kMoved = 1e-3f;  // metres
  return !planted || !ground_ ||
         Vector3::Distance(ground_->TransformPoint(placeOnGround_), footPosition) > kMoved;
}

void SteppingLeg::StepUpdate(float dt) {
  const Vector3 before = footPosition;
  if (planted) {
    plantedTime += dt;
    if (ground_) footPosition = ground_->TransformPoint(placeOnGround_);
  } else {
    timeSinceLift += dt;
    if (timeSinceLift > liftDelay) Swing(dt / swing_, dt);
  }
  footVelocity = (footPosition - before) / dt;
  if (history) RecordValues();
}

/// Its path ends on the ground, whenever that is. `share` is how much of it goes by now.
void SteppingLeg::Swing(float share, float dt) {
  constexpr float kFoldRate = 1;                      // per step that it takes
  constexpr float kAlignRate = 2;                     // per step that it takes
  constexpr float kLevelRate = 1, kAsideRate = 2.5f;  // lengths per step that it takes
  constexpr float kTrailRate = 60;                    // metres a second, and that a second
  constexpr float kThere = 0.1f;                      // lengths
  swingProgress = std::min(1.f, swingProgress + share);
  const bool lands = Lands();
  trailed_ = Vector3::MoveTowards(trailed_, leap, kTrailRate * dt);
  folded_ = Mathf::MoveTowards(folded_, lands ? 0 : 1, kFoldRate * share);
  groundAlignRotation = Quaternion::Slerp(groundAlignRotation, Sole(), kAlignRate * share);
  const float reach = legLength * share;
  const float height = Mathf::MoveTowards(landing_.y, stepTarget.y, kLevelRate * reach);
  landing_ = VectorOps::WithY(landing_, stepTarget.y);
  landing_ =
      VectorOps::WithY(Vector3::MoveTowards(landing_, stepTarget, kAsideRate * reach), height);
  if (swingProgress == 1 && lands && folded_ == 0 && landing_ == stepTarget &&
      Vector3::Distance(footPosition, stepTarget) < kThere * legLength)
    return Plant();

  const Vector3 step = landing_ - liftPosition_;
  const float across = Mathf::SmoothStep(0, 1, swingProgress / 0.85f);  // and then straight down
  // Up before it comes to the edge of a stair, down only beyond it.
  const float climb = Mathf::SmoothStep(0, 1, swingProgress * 2 - (step.y > 0 ? 0 : 1));
  const float size =
      Mathf::Clamp(SpatialMath::Flatten(step).Magnitude() / StrideRadius(), 0.3f, 1.f);
  const float arc =
      std::sin(Mathf::kPi * std::pow(swingProgress, 0.8f)) * liftHeight * scale * size;
  const Vector3 path =
      liftPosition_ + SpatialMath::Flatten(step) * across + Vector3::Up * (step.y * climb + arc);
  Place(Vector3::Lerp(path, HeldPlace(), Mathf::SmoothStep(0, 1, folded_)), dt);
}

/// Softly, since whatever carries it may be thrown about, and round its hip, not through it: a knee
/// would fly about there.
void SteppingLeg::Place(Vector3 wanted, float dt) {
  constexpr float kLag = 0.01f;      // seconds
  constexpr float kFastest = 16;     // radians per second
  constexpr float kNearest = 0.36f;  // lengths from its hip
  constexpr float kStretch = 5;      // lengths per second; it may have crouched nearer than that
  const Vector3 from = footPosition - hipPosition;
  Vector3 way = Vector3::Lerp(footPosition, wanted, 1 - std::exp(-dt / kLag)) - hipPosition;
  way.y = std::min(way.y, std::max(0.f, stepTarget.y - hipPosition.y));
  way = VectorOps::ClampDistance(way, Vector3::Zero, kNearest * legLength, legLength);
  const auto turned = [&](Vector3 one, Vector3 other) {
    return Vector3::RotateTowards(one, other, kFastest * std::min(haste, 1.f) * dt,
                                  kStretch * legLength * dt);
  };
  Vector3 next = turned(from, way);
  if (next.y < std::min(from.y, way.y)) {  // straight on, or it would dip into the ground
    next = Vector3::MoveTowards(from, way, Vector3::Distance(from, next));
    next = VectorOps::ClampDistance(next, Vector3::Zero, kNearest * legLength, legLength);
  }
  const float ground = stepTarget.y - hipPosition.y;
  const bool lies = ground > -kNearest * legLength;  // and has no room for it below the hip
  if (lies && next.y < std::min(from.y, ground)) {
    next = turned(SpatialMath::Flatten(from), SpatialMath::Flatten(way));
    next.y = std::min(from.y, ground);
    next = VectorOps::ClampDistance(next, Vector3::Zero, kNearest * legLength, legLength);
  }
  footPosition = hipPosition + next;
}

void SteppingLeg::AddUrge(float value, const char* label) {
  stepUrge += value;
  if (history) history->SetCurrentValue(label, value);
}

void SteppingLeg::RecordValues() {
  using Channels = MotionChannels;
  const float triangle = 1 - std::abs(2 * swingProgress - 1);
  history->SetCurrentValue(Channels::kStepNeed, stepNeed);
  history->SetCurrentValue(Channels::kPhase, planted ? std::min(1.f, stepNeed) : -triangle);
  history->SetCurrentValue(Channels::kPlanted, planted);
  history->SetCurrentValue(Channels::kOverstretched, overstretched);
  history->SetCurrentValue(Channels::kHeight, planted ? 0 : footPosition.y - stepTarget.y);
  history->SetCurrentValue(Channels::kSwingProgress, swingProgress);
  history->SetCurrentValue(Channels::kStepUrge, stepUrge);
}

}  // namespace halvorn

/*
 * Moves the joints of a limb and lays one cubic curve through all four of them, on which other
 * things can be placed. Start measures how far along the limb each joint lies and inverts the
 * matrix of the powers of these lengths; PointAt multiplies that inverse by the joints' places as
 * seen in this frame to get the curve. FixedUpdate moves the joints after the first, either
 * trailing their targets or sliding to set B in a given time, and may then sway two of them. The
 * first joint is never moved here and carries the limb's beginning.
 */
#include "halvorn/enemies/limbs/CubicTrajectory.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/great/walker/BreakApartEnemy.h"

namespace halvorn {

DESCRIBE(CubicTrajectory,
         FIELDS(nodes, targetSetA, targetSetB, useTargetSetA, useTargetSetB, probeParent, active,
                following, followSpeed, snapToTargets, swayA, swayB, owner, swayPhase),
         CALLS(StartFromWaypoints, StartSnappedFromWaypoints, StartFromFourPoints))
AT_START(GoTogether("CubicTrajectory", {"nodes", "targetSetA", "targetSetB"}));

void CubicTrajectory::Start() {
  if (nodes.size() != 4) {
    Log::Error("A CubicTrajectory needs four joints", this);
    active = false;  // it is there until the end of the frame
    return Destroy(Ref<Object>(this));
  }
  Matrix4x4 powers;
  for (int i = 0; i < 4; ++i) {
    if (i > 0) {
      constexpr float kShortest = 0.01f;  // two joints in one place would leave no curve
      cumulativeLengths_[i] =
          cumulativeLengths_[i - 1] +
          std::max(Vector3::Distance(nodes[i - 1]->Position(), nodes[i]->Position()), kShortest);
      restEulerAngles_[i] = nodes[i]->LocalEulerAngles();
      places_[i] = placesBefore_[i] = nodes[i]->Position();
      localPlaces_[i] = nodes[i]->LocalPosition();
    }
    // Each row times the coefficients gives the place of its joint, so the inverse turns four
    // places into coefficients. A joint at length 2 has the row 8, 4, 2, 1. The lengths are
    // measured this once, so the inverse holds however the limb bends later.
    const float t = cumulativeLengths_[i];
    powers(i, 0) = t * t * t;
    powers(i, 1) = t * t;
    powers(i, 2) = t;
    powers(i, 3) = 1;
  }
  inversePowerMatrix_ = powers.Inverse();
}

// ---- Its curve ---------------------------------------------------------------------------------

float CubicTrajectory::EvaluateCubic(Vector4 coefficients, float t) {
  // Nested so that no powers are needed: 1, 2, 3, 4 at t = 2 gives 4, then 11, then 26.
  return ((coefficients.x * t + coefficients.y) * t + coefficients.z) * t + coefficients.w;
}

// Takes s in metres along the joints as they lay at the start, not as a share from 0 to 1.
Vector3 CubicTrajectory::PointAt(float s) {
  if (nodes.size() != 4) return transform->Position();
  if (coefficientTime_ != Time::exactTime) {  // once a frame, however many ask
    coefficientTime_ = Time::exactTime;
    const Vector3 a = SeenJoint(0), b = SeenJoint(1), c = SeenJoint(2), d = SeenJoint(3);
    coefficientsX_ = inversePowerMatrix_ * Vector4(a.x, b.x, c.x, d.x);
    coefficientsY_ = inversePowerMatrix_ * Vector4(a.y, b.y, c.y, d.y);
    coefficientsZ_ = inversePowerMatrix_ * Vector4(a.z, b.z, c.z, d.z);
  }
  return {EvaluateCubic(coefficientsX_, s), EvaluateCubic(coefficientsY_, s),
          EvaluateCubic(coefficientsZ_, s)};
}

void CubicTrajectory::StepOnCurve(Ref<Transform> target, float s) {
  if (Time::timeScale != 0) SmoothMotion::PutWhereSeen(*target, PointAt(s));
}

/// What it hangs on glides between two steps, and so does what trails in steps.
Vector3 CubicTrajectory::SeenJoint(std::size_t joint) const {
  // A joint that Follow moves is blended between its last two steps; one that is its own target
  // isn't moved there and is taken where it is seen.
  const bool trails = joint > 0 && active && following && Target(joint) != nodes[joint];
  return trails ? Vector3::Lerp(placesBefore_[joint], places_[joint], Time::stepProgress)
                : SmoothMotion::SeenPlace(*nodes[joint]);
}

// ---- How it moves ------------------------------------------------------------------------------

void CubicTrajectory::StartFromWaypoints() {
  following = true;
  movingToPoints_ = snapToTargets = false;
}

void CubicTrajectory::StartSnappedFromWaypoints() {
  StartFromWaypoints();
  // Has to come after the call, which clears it.
  snapToTargets = true;
}

void CubicTrajectory::StartFromFourPoints(float duration) {
  if (nodes.size() != 4 || targetSetB.size() != 4) return;
  following = snapToTargets = false;
  movingToPoints_ = true;
  moveDuration_ = duration;
  moveElapsed_ = 0;
  // Kept in local coordinates, so that the start of the slide moves along if the limb is carried
  // about meanwhile.
  for (std::size_t i = 1; i < nodes.size(); ++i)
    moveStart_[i] = transform->InverseTransformPoint(nodes[i]->Position());
}

void CubicTrajectory::FixedUpdate() {
  if (!active) return;
  if (following)
    Follow();
  else if (movingToPoints_)
    Slide();
  if ((swayA || swayB) && owner) Sway();
}

Ref<Transform> CubicTrajectory::Target(std::size_t joint) const {
  // Set A wins if both are asked for. Without a set, or with one too short for this joint, there
  // is no target, and Place falls back on the resting bow.
  const auto& places = useTargetSetA ? targetSetA : targetSetB;
  return (useTargetSetA || useTargetSetB) && joint < places.size() ? places[joint] : nullptr;
}

Vector3 CubicTrajectory::Place(std::size_t joint) const {
  if (const auto target = Target(joint)) return target->Position();
  constexpr Vector2 kRestCurveQuadratic(0.0112f, 0.0152f), kRestCurveLinear(0.42f, -0.83f);
  const float d = cumulativeLengths_[joint];
  // At a length of 2 this gives x = 0.0448 + 0.84 = 0.8848 and y = 0.0608 - 1.66 = -1.5992, in the
  // space of probeParent or else of the first joint.
  const Vector2 bow = kRestCurveQuadratic * (d * d) + kRestCurveLinear * d;
  return (probeParent ? probeParent : nodes[0])->TransformPoint({bow.x, bow.y, 0});
}

/// Where its last step left it: what it hangs on may have moved since, and it along with that.
Vector3 CubicTrajectory::LeftBehind(std::size_t joint) const {
  constexpr float kPutElsewhere = 3;  // metres in one step
  const Vector3 place = nodes[joint]->Position();
  // An unchanged local place means that only its parent has moved it, and it should lag behind
  // that. Otherwise, or after a leap, it starts from where it is now instead of being dragged
  // back.
  const bool wasCarried = nodes[joint]->LocalPosition() == localPlaces_[joint] &&
                          Vector3::Distance(place, places_[joint]) < kPutElsewhere;
  return wasCarried ? places_[joint] : place;
}

void CubicTrajectory::Follow() {
  constexpr float kSlower = 0.4f;  // on its way to set B
  const float rate = followSpeed * (useTargetSetB ? kSlower : 1);
  // With a followSpeed of 5 and steps of 0.02 seconds it goes a tenth of the way in each step, and
  // 0.04 of it towards set B.
  const float share = snapToTargets ? 1 : Mathf::Clamp01(Time::fixedDeltaTime * rate);
  // All places are read before any joint is moved: if one joint hangs on another, moving the first
  // would shift the second before it was read.
  for (std::size_t i = 1; i < nodes.size(); ++i) placesBefore_[i] = LeftBehind(i);
  for (std::size_t i = 1; i < nodes.size(); ++i) {
    if (Target(i) == nodes[i]) continue;
    places_[i] = Vector3::Lerp(placesBefore_[i], Place(i), share);
    nodes[i]->SetPosition(places_[i]);
    // LeftBehind compares with this in the next step, so it has to be read after the joint was put
    // there.
    localPlaces_[i] = nodes[i]->LocalPosition();
  }
}

void CubicTrajectory::Slide() {
  constexpr float kHeld = 1.2f;  // of its time; then it is left alone
  moveElapsed_ += Time::fixedDeltaTime;
  // A duration of zero or less arrives in the first step.
  const float share = moveDuration_ > 0 ? Mathf::Clamp01(moveElapsed_ / moveDuration_) : 1;
  for (std::size_t i = 1; i < nodes.size(); ++i)
    nodes[i]->SetPosition(
        Vector3::Lerp(transform->TransformPoint(moveStart_[i]), targetSetB[i]->Position(), share));
  // A slide of 2 seconds arrives after 2 and is held on its targets, even moving ones, until 2.4.
  movingToPoints_ = moveElapsed_ <= moveDuration_ * kHeld;
}

void CubicTrajectory::Sway() {
  constexpr float kBlend = 3;  // share of the way to the other amplitudes in a second
  const float dt = Time::fixedDeltaTime;
  const Vector2 goal = swayA ? owner->swayAmplitudesA : owner->swayAmplitudesB;
  // Steps of 0.02 seconds go 0.06 of the way, so a change between the amplitudes doesn't jerk; the
  // bound keeps a long step from overshooting.
  swayAmplitudes_ = swayAmplitudes_ + (goal - swayAmplitudes_) * std::min(kBlend * dt, 1.f);
  swayTime_ += dt;
  // The phase counts in whole turns: 0.5 starts fully bent, where 0 starts at rest.
  const float turns = swayTime_ / std::max(owner->swayPeriod, 0.01f) + swayPhase;
  const float bent = 0.5f - 0.5f * std::cos(turns * 2 * Mathf::kPi);
  // Added to the resting angles, not to the present ones, so the bend doesn't pile up from step to
  // step.
  nodes[1]->SetLocalEulerAngles(restEulerAngles_[1] +
                                Vector3::Forward * (bent * swayAmplitudes_.x));
  nodes[2]->SetLocalEulerAngles(restEulerAngles_[2] +
                                Vector3::Forward * (bent * swayAmplitudes_.y));
}

}  // namespace halvorn

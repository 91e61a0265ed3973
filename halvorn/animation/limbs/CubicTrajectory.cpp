/*
 * Moves the last three of four joints in FixedUpdate, towards their rest places or along a timed
 * slide, and can rock the two inner ones besides. Start measures the limb once and keeps an
 * inverted matrix; PointAt multiplies the joints' present places by it to get a cubic through all
 * four. The line renderer samples that curve in LateUpdate, or goes through its own list of links.
 */
#include "halvorn/animation/limbs/CubicTrajectory.h"

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(CubicTrajectory,
         FIELDS(nodes, targetSetA, targetSetB, followSpeed, following, snapToTargets, swayPeriod,
                swayPhase, swayAmplitude),
         CALLS(StartFromWaypoints, StartSnappedFromWaypoints, StartFromFourPoints))
DESCRIBE(LineChainRenderer, FIELDS(links, curve, orientLinks))

void CubicTrajectory::Start() {
  if (nodes.size() != 4) {
    Log::Error("A CubicTrajectory needs four joints", this);
    return Destroy(Ref<Object>(this));
  }
  Matrix4x4 powers;
  for (int i = 0; i < 4; ++i) {
    if (i > 0) {
      constexpr float kShortest = 0.01f;  // two joints in one place would leave no curve
      // Adds up the straight ways between joints. The sums are not taken again, so the curve meets
      // joint i at lengths_[i] even after the joints have moved apart.
      lengths_[i] =
          lengths_[i - 1] +
          std::max(Vector3::Distance(nodes[i - 1]->Position(), nodes[i]->Position()), kShortest);
      restAngles_[i] = nodes[i]->LocalEulerAngles();
    }
    const float t = lengths_[i];
    // One row for each joint. With joints a metre apart the third one is at 2, and its row is 8,
    // 4, 2, 1.
    powers(i, 0) = t * t * t;
    powers(i, 1) = t * t;
    powers(i, 2) = t;
    powers(i, 3) = 1;
  }
  inversePowers_ = powers.Inverse();
}

// ---- Its curve ---------------------------------------------------------------------------------

Vector3 CubicTrajectory::PointAt(float s) {
  // A joint that moves after the first call shows in the curve only once the game time has
  // changed.
  if (coefficientTime_ != Time::time) {  // once a frame, however many ask
    coefficientTime_ = Time::time;
    for (int row = 0; row < 4; ++row) {
      coefficients_[row] = {};
      for (int joint = 0; joint < 4; ++joint)
        coefficients_[row] += nodes[joint]->Position() * inversePowers_(row, joint);
    }
  }
  return ((coefficients_[0] * s + coefficients_[1]) * s + coefficients_[2]) * s + coefficients_[3];
}

void CubicTrajectory::StepOnCurve(Ref<Transform> target, float s) {
  if (Time::timeScale != 0) target->SetPosition(PointAt(s));
}

// ---- How it moves ------------------------------------------------------------------------------

void CubicTrajectory::StartFromWaypoints() {
  following = true;
  // Clears the snapping too, so StartSnappedFromWaypoints may set it only after this call.
  movingToPoints_ = snapToTargets = false;
}

void CubicTrajectory::StartSnappedFromWaypoints() {
  StartFromWaypoints();
  snapToTargets = true;
}

void CubicTrajectory::StartFromFourPoints(float duration) {
  // Leaves the present movement as it is unless there are exactly four places.
  if (targetSetB.size() != 4) return;
  // FixedUpdate asks for following first, so the slide would wait for as long as that were set.
  following = snapToTargets = false;
  movingToPoints_ = true;
  moveDuration_ = duration;
  moveElapsed_ = 0;
  for (int i = 0; i < 4; ++i) moveStart_[i] = nodes[i]->Position();
}

void CubicTrajectory::FixedUpdate() {
  if (following)
    Follow();
  else if (movingToPoints_)
    Slide();
  if (swayPeriod > 0) Sway();
}

Vector3 CubicTrajectory::RestPlace(std::size_t joint) const {
  // Decided for each joint: one empty entry gives only that joint its place on the bow.
  if (joint < targetSetA.size() && targetSetA[joint]) return targetSetA[joint]->Position();
  // It leaves forwards and bows down.
  const float d = lengths_[joint];
  return nodes[0]->TransformPoint({0, 0.0152f * d * d - 0.83f * d, 0.0112f * d * d + 0.42f * d});
}

void CubicTrajectory::Follow() {
  // At steps of 0.02 seconds and a speed of 6 it goes 0.12 of what is left each time, so it slows
  // down as it gets near.
  const float share = snapToTargets ? 1 : Mathf::Clamp01(Time::fixedDeltaTime * followSpeed);
  for (std::size_t i = 1; i < 4; ++i)
    nodes[i]->SetPosition(Vector3::Lerp(nodes[i]->Position(), RestPlace(i), share));
}

void CubicTrajectory::Slide() {
  constexpr float kHeld = 1.2f;  // of its time; then it is left alone
  moveElapsed_ += Time::fixedDeltaTime;
  const float share = moveDuration_ > 0 ? Mathf::Clamp01(moveElapsed_ / moveDuration_) : 1;
  for (int i = 1; i < 4; ++i)
    nodes[i]->SetPosition(Vector3::Lerp(moveStart_[i], targetSetB[i]->Position(), share));
  // A slide of 2 seconds arrives at 2 and is held there until 2.4, even if its places move. A
  // duration of 0 arrives in a single step.
  movingToPoints_ = moveElapsed_ <= moveDuration_ * kHeld;
}

void CubicTrajectory::Sway() {
  swayTime_ += Time::fixedDeltaTime;
  // Runs from 0 to 1 and back in one period: with 4 seconds and no phase it is 0.5 after one
  // second and 1 after two.
  const float turn = 0.5f - 0.5f * std::cos((swayTime_ / swayPeriod + swayPhase) * 2 * Mathf::kPi);
  // Starts from the angles kept in Start, not the present ones, or the turns would add up.
  nodes[1]->SetLocalEulerAngles(restAngles_[1] + Vector3::Forward * (turn * swayAmplitude.x));
  nodes[2]->SetLocalEulerAngles(restAngles_[2] + Vector3::Forward * (turn * swayAmplitude.y));
}

// ---- What is seen of it ------------------------------------------------------------------------

void LineChainRenderer::LateUpdate() {
  const auto line = GetComponent<LineRenderer>();
  if (!line) return;
  positions_.clear();
  if (curve) {
    constexpr int kParts = 10;
    // Eleven points, both ends included: a limb of 5 metres gets one every half metre.
    for (int i = 0; i <= kParts; ++i)
      positions_.push_back(curve->PointAt(curve->Length() * i / kParts));
    return line->SetPositions(positions_);
  }
  for (std::size_t i = 0; i < links.size(); ++i) {
    if (!links[i]) continue;
    positions_.push_back(links[i]->Position());
    // The last link, and one before an empty entry, keep the way they face.
    if (orientLinks && i + 1 < links.size() && links[i + 1])
      links[i]->SetForward(links[i + 1]->Position() - links[i]->Position());
  }
  line->SetPositions(positions_);
}

}  // namespace halvorn

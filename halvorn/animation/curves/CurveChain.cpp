#include "halvorn/animation/curves/CurveChain.h"

#include <algorithm>
#include <utility>

#include "engine/base/Application.h"
#include "engine/graphics/Gizmos.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/ListUtility.h"
#include "halvorn/util/motion/MotionDebugLog.h"
#include "halvorn/util/motion/VectorOps.h"

namespace halvorn {

DESCRIBE(CurveChain, FIELDS(startTangentLength, endTangentLength, segmentCount, lookRotationsOnly))
DESCRIBE(CurveChildBinder, FIELDS(positionOffsets, rotationOffsets, nearestPoint))

// ---- The curve ---------------------------------------------------------------------------------

void CurveChain::Rebuild() {
  TargetHandle::Rebuild();
  rebuilt_ = true;
  MotionDebugLog::Log(*this, "Takes its points anew");
  constexpr int kMost = 1000;  // nobody could tell more apart
  const int count = std::clamp(segmentCount, 0, kMost) + 2;
  ListUtility::Resize(points, count);
  ListUtility::ResizeWith(rotations, count, Quaternion::Identity);
}

void CurveChain::KitUpdate(float dt) {
  TargetHandle::KitUpdate(dt);
  const End start{transform->Position(), transform->Rotation()};
  End end{targetPosition, targetRotation};
  if (target) {  // what moves in steps is seen elsewhere than it is, and so is the curve on it
    const Matrix4x4 seen =
        SmoothMotion::BackOf(*transform).Inverse() * SmoothMotion::BackOf(*target);
    end = {seen.MultiplyPoint3x4(end.position), seen.Rotation() * end.rotation};
  }
  moved_ = std::exchange(rebuilt_, false) || start != start_ || end != end_;
  if (!moved_) return;
  start_ = start;
  end_ = end;
  ComputeCurve(start.position, startTangentLength, start.rotation, end.position, endTangentLength,
               end.rotation, points, rotations);
}

void CurveChain::ComputeCurve(Vector3 start, float startLength, Quaternion startRotation,
                              Vector3 end, float endLength, Quaternion endRotation,
                              std::vector<Vector3>& curve, std::vector<Quaternion>& turns) const {
  const Vector3 leaves = startRotation * Vector3::Right, arrives = endRotation * Vector3::Right;
  const Vector3 afterStart = start + leaves * startLength, beforeEnd = end - arrives * endLength;
  // What is held against a direction turns over where the curve passes that. One that turns far to
  // the side, and hardly climbs, is held against what is above it. Others must not switch between
  // the two as they swing: they would leap.
  constexpr float kFar = 0.25f, kHardly = 0.15f;  // cosine of its turn, sine of its climb
  const Vector3 way = (end - start).Normalized(), above = startRotation * Vector3::Up;
  const bool turnsFar = Vector3::Dot(arrives, leaves) < kFar || Vector3::Dot(way, leaves) < kFar;
  const bool isLevel = std::abs(Vector3::Dot(arrives, above)) < kHardly &&
                       std::abs(Vector3::Dot(way, above)) < kHardly;
  const Vector3 across = turnsFar && isLevel ? above : startRotation * Vector3::Forward;
  // How both ends are rolled against a point that only looks ahead.
  const auto rollOf = [&](Quaternion turn) {
    return VectorOps::QuaternionConjugateMultiply(
        turn, VectorOps::LookRotation(turn * Vector3::Right, across));
  };
  const Quaternion first = rollOf(startRotation);
  const Quaternion last = lookRotationsOnly ? first : rollOf(endRotation);
  curve[0] = start;
  turns[0] = startRotation;
  for (std::size_t i = 1; i < curve.size(); ++i) {
    const float t = static_cast<float>(i) / static_cast<float>(curve.size() - 1);
    const Vector3 between = VectorOps::Lerp(afterStart, beforeEnd, t);
    curve[i] =
        VectorOps::Lerp(VectorOps::Lerp(start, between, t), VectorOps::Lerp(between, end, t), t);
    const Vector3 ahead = curve[i] - curve[i - 1];
    turns[i] = ahead == Vector3::Zero
                   ? turns[i - 1]
                   : VectorOps::LookRotation(ahead, across) * Quaternion::Lerp(first, last, t);
  }
  if (!lookRotationsOnly) turns.back() = endRotation;
}

void CurveChain::DrawAxes(Vector3 point, Quaternion rotation, float length) {
  for (const Vector3 axis : {Vector3::Right, Vector3::Up, Vector3::Forward}) {
    Gizmos::color = Color(axis.x, axis.y, axis.z);
    Gizmos::DrawRay(point, rotation * axis * length);
  }
}

void CurveChain::OnDrawGizmos() {
  for (std::size_t i = 1; i < points.size(); ++i) Gizmos::DrawLine(points[i - 1], points[i]);
  for (std::size_t i = 0; i < points.size(); ++i) DrawAxes(points[i], rotations[i], 0.1f);
  Gizmos::color = Color(1, 0, 0);
  Gizmos::DrawRay(transform->Position(), transform->Right() * startTangentLength);
  Gizmos::DrawRay(targetPosition, targetRotation * Vector3::Left * endTangentLength);
}

// ---- What rides on it --------------------------------------------------------------------------

void CurveChildBinder::OnFieldsChanged() {
  CurveChain::OnFieldsChanged();
  if (Application::isPlaying) return;
  positionOffsets.clear();
  rotationOffsets.clear();
  nearestPoint.clear();
  KitUpdate(0);
}

void CurveChildBinder::Rebuild() {
  CurveChain::Rebuild();
  ForgetWhatIsGone();
  // In the order in which they came: each keeps its place, wherever it stands among the others now.
  for (Transform* child : transform->Children())
    if (!std::ranges::count(riders_, Ref(child))) riders_.emplace_back(child);
}

/// Or the next one would take its place on the curve.
void CurveChildBinder::ForgetWhatIsGone() {
  // Data may hold some of the three lists alone.
  const std::size_t known =
      std::min({nearestPoint.size(), positionOffsets.size(), rotationOffsets.size()});
  nearestPoint.resize(known);
  positionOffsets.resize(known);
  rotationOffsets.resize(known);
  for (std::size_t i = riders_.size(); i-- > 0;) {
    if (riders_[i] && riders_[i]->Parent() == transform) continue;
    riders_.erase(riders_.begin() + i);
    if (i >= nearestPoint.size()) continue;
    nearestPoint.erase(nearestPoint.begin() + i);
    positionOffsets.erase(positionOffsets.begin() + i);
    rotationOffsets.erase(rotationOffsets.begin() + i);
  }
}

void CurveChildBinder::KitUpdate(float dt) {
  CurveChain::KitUpdate(dt);
  ForgetWhatIsGone();
  while (nearestPoint.size() < riders_.size()) Bind(*riders_[nearestPoint.size()]);
  for (std::size_t i = 0; i < riders_.size(); ++i) {
    const int at = std::clamp(nearestPoint[i], 0, static_cast<int>(points.size()) - 1);
    riders_[i]->SetPositionAndRotation(points[at] + rotations[at] * positionOffsets[i],
                                       rotations[at] * rotationOffsets[i]);
  }
}

void CurveChildBinder::Bind(const Transform& child) {
  const Vector3 place = child.Position();
  const auto nearest =
      std::ranges::min_element(points, {}, [&](Vector3 p) { return Vector3::Distance(p, place); });
  const Quaternion back = VectorOps::QuaternionConjugate(rotations[nearest - points.begin()]);
  nearestPoint.push_back(static_cast<int>(nearest - points.begin()));
  positionOffsets.push_back(back * (place - *nearest));
  rotationOffsets.push_back(back * child.Rotation());
}

}  // namespace halvorn

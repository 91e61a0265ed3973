/*
 * Evaluates cubic curves kept as lists of points, alone or joined into a spline, and draws them.
 * Neighbouring curves share their joint, so n curves have 3n + 1 points and n + 1 modes. Reading
 * goes through Find, which turns t for the whole spline into a curve and a t along it. Edits end
 * in EnforceMode, which moves the tangent point across the joint to suit its mode. In a loop the
 * first and last joint count as one, so their places and modes are set together.
 */
#include "halvorn/util/splines/BezierSpline.h"

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/graphics/Gizmos.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/splines/Bezier.h"

namespace halvorn {

ENUM(ControlPointMode, Free, Aligned, Mirrored)
DESCRIBE(CubicBezierCurve, FIELDS(points))
DESCRIBE(BezierSpline, FIELDS(points_, modes_, loop_))

/// With too few there is no way, and with one too many it leaps at its end.
static void KeepWholeCurves(std::vector<Vector3>& points, const Behaviour& owner) {
  const std::size_t count = points.size();
  if (count >= 4 && count % 3 == 1) return;
  Log::Error(Text("Curves have 4 points, or 7, 10 and so on, not ", count), &owner);
  if (count < 4)
    points = StraightCurve();
  else
    points.resize(count - (count - 1) % 3);
}

void CubicBezierCurve::Awake() { KeepWholeCurves(points, *this); }
void BezierSpline::Awake() { KeepWholeCurves(points_, *this); }

static Vector3 PointOn(const Transform& space, const std::vector<Vector3>& points, int first,
                       float t) {
  return space.TransformPoint(Bezier::GetCubicPoint(points.at(first), points.at(first + 1),
                                                    points.at(first + 2), points.at(first + 3), t));
}

static Vector3 VelocityOn(const Transform& space, const std::vector<Vector3>& points, int first,
                          float t) {
  return space.TransformVector(Bezier::GetCubicDerivative(
      points.at(first), points.at(first + 1), points.at(first + 2), points.at(first + 3), t));
}

Vector3 CubicBezierCurve::GetPoint(float t) const { return PointOn(*transform, points, 0, t); }
Vector3 CubicBezierCurve::GetVelocity(float t) const {
  return VelocityOn(*transform, points, 0, t);
}
Vector3 CubicBezierCurve::GetDirection(float t) const { return GetVelocity(t).Normalized(); }

BezierSpline::Place BezierSpline::Find(float t) const {
  // The end belongs to the last curve; the reckoning below would pick one past it. With 7 points
  // there are 2 curves: t = 0.75 becomes 1.5, so curve 1 from point 3 at 0.5.
  if (t >= 1) return {ControlPointCount() - 4, 1};
  t = Mathf::Clamp01(t) * static_cast<float>(CurveCount());
  const int curve = static_cast<int>(t);
  return {curve * 3, t - static_cast<float>(curve)};
}

Vector3 BezierSpline::GetPoint(float t) const {
  const Place place = Find(t);
  return PointOn(*transform, points_, place.first, place.t);
}
Vector3 BezierSpline::GetVelocity(float t) const {
  const Place place = Find(t);
  return VelocityOn(*transform, points_, place.first, place.t);
}
Vector3 BezierSpline::GetDirection(float t) const { return GetVelocity(t).Normalized(); }

void BezierSpline::SetControlPoint(int index, Vector3 point) {
  const int last = ControlPointCount() - 1;
  if (index % 3 == 0) {
    // Beyond the list, at() throws here or below before anything has changed.
    const Vector3 delta = point - points_.at(index);
    const bool isEnd = index == 0 || index == last;
    if (loop_ && isEnd) {
      // Both ends move as one joint, with the tangent point beside each.
      points_[0] = points_[last] = point;
      points_[1] += delta;
      points_[last - 1] += delta;
    } else {
      if (index > 0) points_[index - 1] += delta;
      if (index < last) points_[index + 1] += delta;
    }
  }
  points_.at(index) = point;
  EnforceMode(index);
}

void BezierSpline::SetControlPointMode(int index, ControlPointMode mode) {
  // Points 2, 3 and 4 belong to joint 1, points 0 and 1 to joint 0.
  const int joint = (index + 1) / 3, last = static_cast<int>(modes_.size()) - 1;
  modes_.at(joint) = mode;
  if (loop_ && (joint == 0 || joint == last)) modes_[0] = modes_[last] = mode;
  EnforceMode(index);
}

void BezierSpline::SetLoop(bool loop) {
  // Has to be set first: only then does SetControlPoint below bring the last joint onto the first
  // and enforce the mode across the seam.
  loop_ = loop;
  if (!loop) return;
  modes_.back() = modes_.front();
  SetControlPoint(0, points_.front());
}

void BezierSpline::EnforceMode(int index) {
  const int joint = (index + 1) / 3, count = ControlPointCount();
  const ControlPointMode mode = modes_.at(joint);
  const bool isEnd = joint == 0 || joint == static_cast<int>(modes_.size()) - 1;
  // The ends of an open spline have a tangent point on one side only, so there is nothing to line
  // up.
  if (mode == ControlPointMode::Free || (isEnd && !loop_)) return;

  // The tangent point on the side of the edited one stays.
  const int middle = joint * 3;
  // At the ends of a loop the neighbour lies across the seam, past the doubled joint: the last but
  // one or the second point.
  const int before = middle > 0 ? middle - 1 : count - 2;
  const int after = middle + 1 < count ? middle + 1 : 1;
  // If the joint itself was edited, the point before it stays.
  const int fixed = index <= middle ? before : after;
  const int enforced = index <= middle ? after : before;

  // With the joint at 0, the fixed point at (-2, 0, 0) and the other at (0, 3, 0), Mirrored puts
  // the other at (2, 0, 0), and Aligned at (3, 0, 0), keeping its distance of 3.
  Vector3 tangent = points_[middle] - points_[fixed];
  if (mode == ControlPointMode::Aligned)
    tangent = tangent.Normalized() * Vector3::Distance(points_[middle], points_[enforced]);
  points_[enforced] = points_[middle] + tangent;
}

void BezierSpline::AddCurve() {
  // A copy, because push_back may move the points elsewhere.
  const Vector3 end = points_.back();
  for (const float x : {1.0f, 2.0f, 3.0f}) points_.push_back(end + Vector3(x, 0, 0));
  modes_.push_back(modes_.back());
  // The former end is now an inner joint: its new tangent point is lined up with the old one.
  EnforceMode(ControlPointCount() - 4);
  if (!loop_) return;
  points_.back() = points_.front();
  modes_.back() = modes_.front();
  // Here the new last tangent point stays and the spline's second point gives way.
  EnforceMode(0);
}

void BezierSpline::Reset() {
  points_ = StraightCurve();
  // One curve has two joints.
  modes_.assign(2, ControlPointMode::Free);
}

// ---- For who builds ----------------------------------------------------------------------------

/// The way in white, and what pulls at it in grey.
static void DrawWay(const auto& way, const Transform& space, const std::vector<Vector3>& points) {
  constexpr int kSteps = 16;  // for each curve
  const int count = kSteps * static_cast<int>(points.size() / 3);
  for (int i = 0; i < count; ++i)
    Gizmos::DrawLine(way.GetPoint(static_cast<float>(i) / static_cast<float>(count)),
                     way.GetPoint(static_cast<float>(i + 1) / static_cast<float>(count)));
  Gizmos::color = {0.6f, 0.6f, 0.6f};
  // Skips the line between the two tangent points of a curve, such as 1 to 2 or 4 to 5.
  for (std::size_t i = 0; i + 1 < points.size(); ++i)
    if (i % 3 != 1)
      Gizmos::DrawLine(space.TransformPoint(points[i]), space.TransformPoint(points[i + 1]));
}

void CubicBezierCurve::OnDrawGizmos() { DrawWay(*this, *transform, points); }
void BezierSpline::OnDrawGizmos() { DrawWay(*this, *transform, points_); }

}  // namespace halvorn

/*
 * Finds joints and directions of limbs by geometry: each Solve reads the shared points and writes
 * its result or its own fields. For triangles CircleIntersection leaves two solutions in static
 * fields, Chosen picks one, and Beside turns its two numbers into a place in space. A solution
 * must be read before the next SolveOnAxis replaces it. Only BendDirectionConstraint uses the
 * weight and eases towards its goal; the others are there at once.
 */
#include "halvorn/animation/kit/PointConstraint.h"

#include <cmath>
#include <utility>

#include "engine/base/Log.h"
#include "halvorn/util/motion/VectorOps.h"

namespace halvorn {

namespace {

/// The way that the limb bends.
Vector2 Chosen() {
  // A first solution with Y of zero or less gives way to the second, so the bend goes to the
  // positive side where there is one.
  const bool first = CircleIntersection::solution1Y > 0;
  return first ? Vector2(CircleIntersection::solution1X, CircleIntersection::solution1Y)
               : Vector2(CircleIntersection::solution2X, CircleIntersection::solution2Y);
}

// The cross product stands at right angles to the span, so along and across are the two legs of a
// right triangle. With the span on x and the pole on z, across points along y.
Vector3 Beside(Vector3 from, Vector3 span, Vector3 pole, float along, float across) {
  return from + span.Normalized() * along + Vector3::Cross(pole, span).Normalized() * across;
}

}  // namespace

void ArcPointConstraint::Solve(float) {
  const Vector3 way = Span().Normalized();
  // With the default fields a target 5.5 m away gives a share of 0.5 and a quarter turn, so the
  // result lies straight to the side. Cosine and sine keep it one metre from the origin while the
  // pole is a unit vector at right angles to the way.
  const float share = Mathf::InverseLerp(distanceStart, distanceEnd, Span().Magnitude());
  const float angle = Mathf::Lerp(angleStart, angleEnd, share);
  result->value =
      origin->value + way * std::cos(angle) + Vector3::Cross(pole->value, way) * std::sin(angle);
}

void TwoBoneConstraint::Solve(float) {
  if (!std::isfinite(Span().SqrMagnitude())) {  // the joint stays where it was
    // The exchange logs on entering this state and not at each call; a limb that was already
    // unreachable stays silent.
    if (!std::exchange(unreachable, true))
      Log::Info(Text("Bones of ", firstLength, " and ", secondLength, " m reach for no place"));
    return;
  }
  unreachable = !CircleIntersection::SolveOnAxis(firstLength, Span().Magnitude(), secondLength);
  if (!unreachable) {
    const Vector2 place = Chosen();
    result->value = BendPoint(place.x, place.y);
  } else if (firstLength + secondLength > 0) {
    // Without a triangle the joint goes on the straight line, split by the lengths: bones of 0.4
    // and 0.6 m with the target 2 m away put it at 0.8 m. Two lengths of zero would divide by
    // zero, so they leave the result alone.
    result->value = origin->value + Span() * (firstLength / (firstLength + secondLength));
  }
}

Vector3 TwoBoneConstraint::BendPoint(float along, float across) const {
  return Beside(origin->value, Span(), pole->value, along, across);
}

void TwoBonePointPoleConstraint::Solve(float) {
  // With no triangle the result keeps its last value; there is no straight line to fall back on as
  // in TwoBoneConstraint.
  if (!CircleIntersection::SolveOnAxis(firstLength, Span().Magnitude(), secondLength)) return;
  const Vector2 place = Chosen();
  result->value = BendPoint(place.x, place.y);
}

Vector3 TwoBonePointPoleConstraint::BendPoint(float along, float across) const {
  return Beside(origin->value, Span(), pole->value - origin->value, along, across);
}

void ThreeBoneConstraint::Solve(float) {
  // The middle counts twice because the field holds half of that bone. Lengths of 1, 0.5 and 1
  // make a whole of 3 and put the split at 1.5 / 3, halfway.
  const float whole = firstLength + 2 * middleLength + lastLength;
  if (whole <= 0) return;
  splitPoint = origin->value + Span() * ((firstLength + middleLength) / whole);
  const auto solve = [&](float length, Vector3 from, Vector3& joint) {
    // Each end has its own triangle of outer bone, half the middle bone and the line to the split.
    // The second starts from the target, so its span runs the other way and its joint falls on the
    // other side, which makes the zigzag. An end without a triangle keeps its last joint.
    const float distance = Vector3::Distance(splitPoint, from);
    if (CircleIntersection::SolveOnAxis(length, distance, middleLength))
      joint = JointPoint(Chosen(), from, splitPoint, pole->value);
  };
  solve(firstLength, origin->value, firstJoint);
  solve(lastLength, target->value, secondJoint);
}

Vector3 ThreeBoneConstraint::JointPoint(Vector2 place, Vector3 from, Vector3 to, Vector3 pole) {
  return Beside(from, to - from, pole, place.x, place.y);
}

void LookConstraint::SetFrame(Vector3 position, Quaternion rotation) {
  origin->value = position;
  up->value = rotation * localUp;
}

void LookConstraint::Solve(float) {
  lookRotation = VectorOps::LookRotationX(Span().Normalized(), up->value);
}

void BendDirectionConstraint::SetFrame(Vector3, Quaternion rotation) { frame_ = rotation; }

void BendDirectionConstraint::Solve(float weight) {
  constexpr float kFastest = 12;  // radians per second; a limb that crosses its axis turns round
  // Worked out in the body's space, so the kept direction turns with the body at once and only
  // movement of the limb within it is eased.
  const Vector3 span = Quaternion::Inverse(frame_) * Span();
  const float against = -Vector3::Dot(span.Normalized(), localAxis);
  // At a weight of 0.02 s the default rates give 50 * 0.02 = 1 for a limb square to the axis,
  // which is there at once, and 0.1 * 0.02 = 0.002 for one along it.
  const float rate = Mathf::Lerp(fastRate, slowRate, std::abs(against)) * weight;
  const Vector3 hint = localAxis + localReference * (twist * against);
  const Vector3 goal = Vector3::Cross(span, hint).Normalized();
  // It goes along with the limb: one that came to lie along its hinge would turn its joint over.
  const Vector3 across = Vector3::ProjectOnPlane(lastDirection_, span.Normalized()).Normalized();
  if (across != Vector3::Zero) lastDirection_ = across;
  if (goal != Vector3::Zero) {  // a limb along its axis keeps the way it was bent
    // Between two that are opposite there is no way, so it turns aside first.
    const bool isOpposite = rate < 1 && Vector3::Dot(lastDirection_, goal) < -0.999f;
    // This stands square to both, so the mix has a side to go to; mixing two opposite directions
    // would only pass through zero.
    const Vector3 next = isOpposite ? Vector3::Cross(span, goal).Normalized() : goal;
    const Vector3 turned = Vector3::Lerp(lastDirection_, next, rate).Normalized();
    // Caps the turn as well: 0.24 radians for a weight of 0.02. SolveFull allows 12, more than
    // half a turn, so there the cap never holds it back.
    lastDirection_ = Vector3::RotateTowards(lastDirection_, turned != Vector3::Zero ? turned : goal,
                                            kFastest * weight, 0);
  }
  result->value = frame_ * lastDirection_;
}

void BendDirectionConstraint::TakeJoint(Vector3 joint) {
  // Crossing in this order gives back the pole that would make Beside bend to the same side. A
  // straight limb has no hinge and keeps the last one. The frame must be current, since the hinge
  // is stored in its space.
  const Vector3 hinge = Vector3::Cross(Span(), joint - origin->value).Normalized();
  if (hinge != Vector3::Zero) lastDirection_ = Quaternion::Inverse(frame_) * hinge;
}

void TangentPointConstraint::Solve(float) {
  const float distance = Span().Magnitude();
  // From inside the circle no line touches it, so the old values stay. The test for zero matters
  // when the radius is zero too.
  if (distance < radius || distance == 0) return;
  tangentLength = std::sqrt(distance * distance - radius * radius);
  // Similar triangles give both legs: radius 3 and distance 5 make a tangent of 4, so the point
  // lies 1.8 along and 2.4 across, which is 3 from the origin.
  result->value = Beside(origin->value, Span(), pole->value, radius * radius / distance,
                         tangentLength * radius / distance);
}

}  // namespace halvorn

/*
 * Turns a target pose into the points between which the bones of a limb or a simple mechanism lie.
 * Rebuild scales the lengths and has to run before SolveSegments, which writes the ends into
 * points that constraints and bones share, then solves the direction of the bend and after it the
 * joints. Arms and legs can also go the other way: TakePose reads the shown bones back and hands
 * their joint to the bend direction.
 */
#include "halvorn/animation/limbs/LimbRigs.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(TwoBoneRig, FIELDS(upperLength, lowerLength, bendAxis, poleTarget))
DESCRIBE(TwoSegmentRig, FIELDS(endLength))
DESCRIBE(ThreeSegmentRig, FIELDS(length1, length2, length3, endLength, bendAxis, middleSplit,
                                 splitAtStart, flipSecondBend))
DESCRIBE(SpanRig, FIELDS(firstLength, secondLength, bendAxis))
DESCRIBE(TangentRig, FIELDS(radius, secondLength, bendAxis))
DESCRIBE(FlapRig, FIELDS(length, distanceStart, distanceEnd, angleStart, angleEnd, hinge))
DESCRIBE(PoseNodeRig)
DESCRIBE(SelfPoseRig)

// A limb that locks flickers at its limit.
constexpr float kNearlyStraight = 0.99f, kNearlyFolded = 1.01f;

// ---- One joint ---------------------------------------------------------------------------------

TwoBoneRig::TwoBoneRig() : bendDirection_(std::make_shared<BendDirectionConstraint>()) {
  limb_.SetPoleConstraint(bendDirection_);
  // These copies share the limb's points but have lengths of their own, so Rebuild has to set
  // both.
  bones = {limb_.bones[0], limb_.bones[1]};
  pointed_.origin = limb_.baseCell;
  pointed_.target = limb_.positionCell;
  pointed_.pole = MakePoint();
}

void TwoBoneRig::PointElbow() {
  const Vector3 root = limb_.baseCell->value, span = limb_.positionCell->value - root;
  pointed_.firstLength = bones[0].length;
  pointed_.secondLength = bones[1].length;
  // The cross product is at right angles to the limb and to the way to the pole target, so it can
  // serve as the hinge: a span along x and a target along y give z. It vanishes when the target
  // lies on the limb's own line.
  pointed_.pole->value = root + Vector3::Cross(span, poleTarget->Position() - root);
  pointed_.SolveFull();
  bendDirection_->TakeJoint(pointed_.result->value);
}

void TwoBoneRig::Rebuild() {
  bendDirection_->localAxis = bendAxis.Normalized();
  bones[0].length = upperLength * Scale();
  bones[1].length = lowerLength * Scale();
  limb_.SetLengths(bones[0].length, bones[1].length, 0);
  // Two bones of 1 metre reach 1.98.
  maxDistance = limb_.totalLength * kNearlyStraight;
  SegmentRig::Rebuild();
}

void TwoBoneRig::SolveSegments(float dt) {
  // Folded onto one another, the bones leave the difference of their lengths: 0.5 and 0.3 metres
  // give 0.202 with the margin.
  const float least = std::abs(bones[0].length - bones[1].length) * kNearlyFolded;
  outputPosition = limb_.positionCell->value = Goal(targetPosition, least);
  // Writes the root. PointElbow reads both root and end, so it has to wait for this line and the
  // one before.
  limb_.SetFrame(rootRotation, rootPosition);
  if (poleTarget) PointElbow();
  // With a pole target the direction has just been taken from the elbow, so the constraint gets no
  // time to move it.
  limb_.Solve(poleTarget ? 0 : dt);
  elbowPosition = limb_.bendConstraint->result->value;
  outOfReach = limb_.bendConstraint->unreachable;
  // Is 1 at maxDistance, which is a little short of straight. The lengths must not both be 0.
  reachRatio = Vector3::Distance(rootPosition, outputPosition) / maxDistance;
}

Vector3 TwoBoneRig::TakePose() {
  if (!bones[1].boundTransform) return outputPosition;
  limb_.positionCell->value = outputPosition = bones[1].ShownEnd();
  // Both ends have to be in place before TakeJoint, because its constraint holds these same two
  // points.
  limb_.SetFrame(frameTurn * transform->Rotation(), transform->Position());
  bendDirection_->TakeJoint(bones[1].ShownStart());
  return outputPosition;
}

// Shares the limb's end node, so the rotation that SolveSegments writes there reaches this bone.
TwoSegmentRig::TwoSegmentRig() { bones.push_back(limb_.bones[2]); }

void TwoSegmentRig::SolveSegments(float dt) {
  const Vector3 sole = targetPosition;
  const Vector3 foot = targetRotation * Vector3::Up * (endLength * Scale());
  // The base class solves to the ankle: an upright foot of 0.4 metres with its target at height 0
  // puts that at 0.4. The target is only lent for the call; if it weren't put back, a pose that
  // was set once would climb by a foot with each pass.
  targetPosition = sole + foot;
  TwoBoneRig::SolveSegments(dt);
  targetPosition = sole;
  // Back from the ankle to the sole. The reachRatio stays that of the ankle.
  outputPosition -= foot;
  limb_.endNode->rotationCell->value = targetRotation * ChainBone::kHanging;
}

void TwoSegmentRig::Rebuild() {
  bones[2].length = endLength * Scale();
  TwoBoneRig::Rebuild();
}

Vector3 TwoSegmentRig::TakePose() {
  TwoBoneRig::TakePose();
  // The base class has left the ankle here if the lower bone is shown.
  if (bones[2].boundTransform) outputPosition = bones[2].ShownEnd();
  return outputPosition;
}

// ---- Two joints --------------------------------------------------------------------------------

ThreeSegmentRig::ThreeSegmentRig() {
  bendDirection_.origin = root_;
  bendDirection_.target = wrist_;
  // The limb's own end is the root when it is solved backwards, so the end node is tied to the
  // wrist instead.
  limb_.endNode->positionCell = wrist_;
  const SharedPoint& hinge = bendDirection_.result;
  bones = {ChainBone::Between(root_, jointA_, hinge), ChainBone::Between(jointA_, jointB_, hinge),
           ChainBone::Between(jointB_, wrist_, hinge), ChainBone::Hanging(limb_.endNode)};
}

/// Folded until either its two sides lie on one another, or its two last bones do.
static float ShortestSpan(float upper, float lower, float first, float middle, float last) {
  // The part of the upper side past the first bone, and the least distance from there to the
  // limb's end, with the last bone folded back on the middle one.
  const float split = upper - first, folded = middle - last;
  const float between = 2 * split * lower;
  // The law of cosines for the angle between the two sides at which that least distance is
  // reached. Sides of 2.5 and 2.5 with bones of 1, 3 and 1 have a split of 1.5 and a folded length
  // of 2, which gives 0.6.
  const float bend =
      between > 0 ? (split * split + lower * lower - folded * folded) / between : 1;  // a cosine
  // The same law gives the span: the root of 12.5 - 7.5, about 2.24, in that example. A cosine
  // above 1 means that the sides meet before the bones are folded; clamped to 1, it gives the
  // difference of the sides.
  return std::sqrt(std::max(
      upper * upper + lower * lower - 2 * upper * lower * Mathf::Clamp(bend, -1.f, 1.f), 0.f));
}

void ThreeSegmentRig::Rebuild() {
  bendDirection_.localAxis = bendAxis.Normalized();
  const float scale = Scale(), whole = length1 + length2 + length3;
  const float first = splitAtStart ? length1 : length3, last = splitAtStart ? length3 : length1;
  // Three bones of 1 metre and a split of 0.25 make sides of 1.25 and 1.75.
  const float upper = first + length2 * middleSplit, lower = whole - upper;
  limb_.SetLengths(0, upper * scale, lower * scale, first * scale, length2 * scale, last * scale);
  minDistance_ = ShortestSpan(upper, lower, first, length2, last) * scale * kNearlyFolded;
  limb_.poleSign = flipSecondBend ? -1 : 1;
  // From the root on, while the limb got its lengths from whichever end it begins at.
  const float lengths[] = {length1, length2, length3, endLength};
  for (std::size_t i = 0; i < bones.size(); ++i) bones[i].length = lengths[i] * scale;
  maxDistance = whole * scale * kNearlyStraight;
  SegmentRig::Rebuild();
}

void ThreeSegmentRig::SolveSegments(float dt) {
  const Vector3 foot = targetRotation * Vector3::Up * bones[3].length;
  const Vector3 wrist = Goal(targetPosition + foot, minDistance_);
  outputPosition = wrist - foot;
  reachRatio = Vector3::Distance(rootPosition, wrist) / maxDistance;
  root_->value = rootPosition;
  wrist_->value = wrist;
  // Solved from root to wrist whichever way the limb runs, so splitAtStart doesn't change what
  // bendAxis means.
  bendDirection_.SetFrame(rootPosition, rootRotation);
  bendDirection_.Solve(dt);

  // Seen from its other end, a limb turns about its hinges the other way.
  limb_.baseCell->value = splitAtStart ? rootPosition : wrist;
  limb_.positionCell->value = splitAtStart ? wrist : rootPosition;
  limb_.poleCell->value = bendDirection_.result->value * (splitAtStart ? 1 : -1);
  // This limb has no constraints, so the pole just written stands.
  limb_.Solve(dt);
  jointAPosition = limb_.secondBend->origin->value;
  jointBPosition = limb_.secondBend->result->value;
  // Solved from the wrist, the first joint found is the one next to the wrist.
  if (!splitAtStart) std::swap(jointAPosition, jointBPosition);
  jointA_->value = jointAPosition;
  jointB_->value = jointBPosition;
  limb_.endNode->rotationCell->value = targetRotation * ChainBone::kHanging;
  outOfReach = limb_.firstBend->unreachable || limb_.secondBend->unreachable;
}

/// Of both joints it takes the side on which they lie.
Vector3 ThreeSegmentRig::TakePose() {
  // Needs all four bones shown, since it reads places from several of them.
  for (const ChainBone& bone : bones)
    if (!bone.boundTransform) return outputPosition;
  root_->value = transform->Position();
  wrist_->value = bones[2].ShownEnd();
  bendDirection_.SetFrame(root_->value, frameTurn * transform->Rotation());
  // If one joint stands out 0.3 metres to one side and the other 0.1 to the opposite one, the
  // middle is 0.1 out on the side of the first.
  bendDirection_.TakeJoint(Vector3::Lerp(bones[1].ShownStart(), bones[2].ShownStart(), 0.5f));
  return outputPosition = bones[3].ShownEnd();
}

// ---- Others ------------------------------------------------------------------------------------

SpanRig::SpanRig() {
  bendDirection_.origin = MakePoint();
  bendDirection_.target = MakePoint();
  const SharedPoint &from = bendDirection_.origin, &to = bendDirection_.target;
  // The same two points in opposite order, so each bone starts at its own end and they overlap.
  bones = {ChainBone::Between(from, to, bendDirection_.result),
           ChainBone::Between(to, from, bendDirection_.result)};
}

void SpanRig::Rebuild() {
  bendDirection_.localAxis = bendAxis.Normalized();
  bones[0].length = firstLength * Scale();
  bones[1].length = secondLength * Scale();
  // At this span the two bones only just meet: 1 and 0.6 metres allow 1.6, and no less than 1.
  maxDistance = bones[0].length + bones[1].length;
  SegmentRig::Rebuild();
}

void SpanRig::SolveSegments(float dt) {
  outputPosition = Goal(targetPosition, std::max(bones[0].length, bones[1].length));
  bendDirection_.target->value = outputPosition;
  bendDirection_.origin->value = rootPosition;
  bendDirection_.SetFrame(rootPosition, rootRotation);
  bendDirection_.Solve(dt);
  reachRatio = Vector3::Distance(rootPosition, outputPosition) / maxDistance;
}

TangentRig::TangentRig() {
  // Both constraints share one origin, and below one target, so SolveSegments writes each only
  // once.
  bendDirection_.origin = tangent_.origin = MakePoint();
  bendDirection_.target = tangent_.target = MakePoint();
  tangent_.pole = bendDirection_.result;
  bones = {ChainBone::Between(tangent_.origin, tangent_.result, tangent_.pole),
           ChainBone::Between(tangent_.target, tangent_.result, tangent_.pole)};
}

void TangentRig::Rebuild() {
  bendDirection_.localAxis = bendAxis.Normalized();
  bones[0].length = tangent_.radius = radius * Scale();
  bones[1].length = secondLength * Scale();
  // Crank and rod are the short sides of a right-angled triangle: 3 and 4 metres reach 5.
  maxDistance = std::hypot(bones[0].length, bones[1].length);
  SegmentRig::Rebuild();
}

void TangentRig::SolveSegments(float dt) {
  constexpr float kNearest = 1.1f;  // in radii: there is no tangent from within the circle
  outputPosition = Goal(targetPosition, tangent_.radius * kNearest);
  tangent_.target->value = outputPosition;
  tangent_.origin->value = rootPosition;
  bendDirection_.SetFrame(rootPosition, rootRotation);
  // Has to come before the tangent, which reads this result as its pole.
  bendDirection_.Solve(dt);
  tangent_.Solve(dt);
  tangentPosition = tangent_.result->value;
  reachRatio = Vector3::Distance(rootPosition, outputPosition) / maxDistance;
}

FlapRig::FlapRig() {
  arc_.origin = MakePoint();
  arc_.target = MakePoint();
  arc_.pole = MakePoint();
  bones = {ChainBone::Between(arc_.origin, arc_.result, arc_.pole)};
}

void FlapRig::Rebuild() {
  bones[0].length = length * Scale();
  SegmentRig::Rebuild();
}

void FlapRig::SolveSegments(float) {
  // Copied on each pass, so changes to these fields take effect without a Rebuild.
  arc_.distanceStart = distanceStart;
  arc_.distanceEnd = distanceEnd;
  arc_.angleStart = angleStart * Mathf::kDeg2Rad;
  arc_.angleEnd = angleEnd * Mathf::kDeg2Rad;
  arc_.origin->value = rootPosition;
  arc_.target->value = targetPosition;
  arc_.pole->value = rootRotation * hinge.Normalized();
  arc_.SolveFull();
  // Takes the arc's result as a point one metre from the root: a length of 0.5 ends halfway to it.
  outputPosition = Vector3::LerpUnclamped(rootPosition, arc_.result->value, bones[0].length);
}

PoseNodeRig::PoseNodeRig() { bones = {ChainBone{.segment = node_}}; }

void PoseNodeRig::SolveSegments(float) {
  // A least distance of 0 lets the target come right up to the root.
  outputPosition = node_->positionCell->value = Goal(targetPosition, 0);
  node_->rotationCell->value = targetRotation;
}

void SelfPoseRig::SolveSegments(float) {
  // Leaves the target out altogether. The bone made by the base class holds this same node, so it
  // needs none of its own.
  outputPosition = node_->positionCell->value = rootPosition;
  node_->rotationCell->value = rootRotation;
}

}  // namespace halvorn

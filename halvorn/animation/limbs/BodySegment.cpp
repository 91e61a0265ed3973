/*
 * Builds limbs out of shared points: the constructors hand the same points to constraints and
 * bones, so a value written once is seen by whatever holds that point. The owner sets the lengths,
 * places the root with SetFrame, writes the end into positionCell and then calls Solve. That lets
 * the constraints find the direction of the hinges before the joints are bent about it.
 */
#include "halvorn/animation/limbs/BodySegment.h"

namespace halvorn {

// The end node shares the limb's point instead of copying its value. Put another point into
// positionCell later, and the two part.
BodySegment::BodySegment() { endNode->positionCell = positionCell; }

void BodySegment::SetFrame(Quaternion rotation, Vector3 position) {
  baseCell->value = position + rotation * baseOffset;
  // Constraints get the frame of what carries the limb, not the root that baseOffset has moved.
  for (const auto& constraint : constraints) constraint->SetFrame(position, rotation);
}

void BodySegment::Solve(float weight) {
  for (const auto& constraint : constraints) {
    constraint->Solve(weight);
    // Each result replaces the one before, so the last constraint decides. Without constraints the
    // pole keeps what the owner wrote there.
    poleCell->value = constraint->result->value;
  }
}

void BodySegment::SetPoleConstraint(const std::shared_ptr<PointConstraint>& constraint) {
  constraint->origin = baseCell;
  constraint->target = positionCell;
  // Drops whatever constraints it had before.
  constraints = {constraint};
}

// ---- One joint ---------------------------------------------------------------------------------

TwoBoneSegment::TwoBoneSegment() {
  bendConstraint->origin = baseCell;
  bendConstraint->target = positionCell;
  bendConstraint->pole = poleCell;
  bones = {ChainBone::Between(baseCell, bendConstraint->result, poleCell),
           ChainBone::Between(bendConstraint->result, positionCell, poleCell),
           ChainBone::Hanging(endNode)};
}

TwoBoneSegment TwoBoneSegment::Create(float scale, Vector3 base, float upper, float lower,
                                      float end) {
  TwoBoneSegment segment;
  segment.baseOffset = base * scale;
  segment.SetLengths(upper * scale, lower * scale, end * scale);
  return segment;
}

void TwoBoneSegment::SetLengths(float upper, float lower, float end) {
  bones[0].length = bendConstraint->firstLength = upper;
  bones[1].length = bendConstraint->secondLength = lower;
  bones[2].length = end;
  // The end bone doesn't count: 0.5 and 0.4 with an end of 0.1 reach 0.9 metres.
  totalLength = upper + lower;
}

void TwoBoneSegment::Solve(float weight) {
  // Has to come first, because the bend reads poleCell, which this may write.
  BodySegment::Solve(weight);
  bendConstraint->Solve(weight);
}

// ---- Two joints --------------------------------------------------------------------------------

DoubleBendSegment::DoubleBendSegment() {
  firstBend->origin = baseCell;
  firstBend->target = secondBend->target = positionCell;
  firstBend->pole = poleCell;
  secondBend->origin = MakePoint();
  secondBend->pole = MakePoint();
  bones = {ChainBone::Between(baseCell, secondBend->origin, poleCell),
           ChainBone::Between(secondBend->origin, secondBend->result, poleCell),
           ChainBone::Between(secondBend->result, positionCell, poleCell),
           ChainBone::Hanging(endNode)};
}

DoubleBendSegment DoubleBendSegment::Create(float scale, Vector3 base, float end, float upper,
                                            float lower, float split, float secondUpper,
                                            float secondLower) {
  DoubleBendSegment segment;
  segment.baseOffset = base * scale;
  segment.SetLengths(end * scale, upper * scale, lower * scale, split * scale, secondUpper * scale,
                     secondLower * scale);
  return segment;
}

void DoubleBendSegment::SetLengths(float end, float upper, float lower, float split,
                                   float secondUpper, float secondLower) {
  firstBend->firstLength = upper;
  firstBend->secondLength = lower;
  secondBend->firstLength = secondUpper;
  secondBend->secondLength = secondLower;
  totalLength = upper + lower;
  // A split of 1 on an upper length of 1.5 leaves two thirds. An upper length of 0 would divide by
  // zero, so it gives 0.
  share_ = upper > 0 ? split / upper : 0;
  // In the order in which the constructor lists the bones, which isn't that of the parameters.
  const float lengths[] = {split, secondUpper, secondLower, end};
  for (std::size_t i = 0; i < bones.size(); ++i) bones[i].length = lengths[i];
}

void DoubleBendSegment::Solve(float weight) {
  BodySegment::Solve(weight);
  firstBend->Solve(weight);
  // No bone ends at the joint of the first bend. It only gives the line on which the first bone
  // lies, and the second bend starts where that bone stops.
  secondBend->origin->value =
      Vector3::LerpUnclamped(baseCell->value, firstBend->result->value, share_);
  secondBend->pole->value = poleCell->value * poleSign;
  secondBend->Solve(weight);
}

// ---- None --------------------------------------------------------------------------------------

PlainSegment PlainSegment::Create(float scale, Vector3 base, Vector3 size) {
  PlainSegment segment;
  segment.baseOffset = base * scale;
  segment.sizeA = size.x * scale;
  segment.sizeB = size.y * scale;
  segment.sizeC = size.z * scale;
  return segment;
}

}  // namespace halvorn

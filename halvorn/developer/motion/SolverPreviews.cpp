/*
 * Solves a limb afresh on each gizmo draw and shows the result, with the first two children as its
 * ends. Each DrawGizmos builds its solver as a local, fills it from the fields, solves it once and
 * then draws bones, handles and reach circles, so nothing carries over to the next draw.
 */
#include "halvorn/developer/motion/SolverPreviews.h"

#include "engine/graphics/Gizmos.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/kit/KitDebugDraw.h"
#include "halvorn/animation/limbs/BodySegment.h"

namespace halvorn {

DESCRIBE(DoubleBendPreview, FIELDS(upperLength, lowerLength, splitLength, secondUpperLength,
                                   secondLowerLength, flipBend))
DESCRIBE(ThreeBonePreview, FIELDS(firstLength, middleLength, lastLength))

static const Color kReach(0.5f, 0.5f, 0.5f);

static void DrawHandles(const Transform& owner) {
  // Marks all children, also those past the first two that the solver doesn't use.
  for (const Transform* child : owner.Children())
    KitDebugDraw::DrawCircle(child->Position(), Quaternion::Identity, 0.5f, 20);
}
static void DrawReach(Vector3 from, float length) {
  Gizmos::color = kReach;
  KitDebugDraw::DrawCircle(from, Quaternion::Identity, length, 50);
}

void DoubleBendPreview::DrawGizmos() const {
  if (transform->ChildCount() < 2) return;
  const Vector3 start = transform->GetChild(0)->Position(),
                end = transform->GetChild(1)->Position();
  DoubleBendSegment segment =
      DoubleBendSegment::Create(1, Vector3::Zero, 0, upperLength, lowerLength, splitLength,
                                secondUpperLength, secondLowerLength);
  segment.poleSign = flipBend ? 1 : -1;
  const auto hinge = std::make_shared<BendDirectionConstraint>();
  hinge->localAxis = Vector3::Forward;
  segment.SetPoleConstraint(hinge);
  // Frame and target are set before Solve, which takes its ends from them; the bones are read only
  // afterwards.
  segment.SetFrame(Quaternion::Identity, start);
  segment.positionCell->value = end;
  segment.Solve(1);

  for (const ChainBone& bone : segment.bones) {
    if (!bone.segment) continue;
    bone.segment->Refresh();
    KitDebugDraw::DrawBone(bone.segment->GetPosition(), bone.segment->GetRotation(), bone.length);
  }
  Gizmos::DrawLine(start, segment.firstBend->result->value);
  Gizmos::DrawLine(segment.firstBend->result->value, end);
  DrawHandles(*transform);
  // A joint that keeps both lengths lies on both circles. With 5 and 5, ends more than 10 apart
  // leave them no common point.
  DrawReach(start, upperLength);
  DrawReach(end, lowerLength);
}

void ThreeBonePreview::DrawGizmos() const {
  if (transform->ChildCount() < 2) return;
  ThreeBoneConstraint limb;
  limb.origin = MakePoint(transform->GetChild(0)->Position());
  limb.target = MakePoint(transform->GetChild(1)->Position());
  limb.pole = MakePoint(Vector3::Up);
  limb.firstLength = firstLength;
  // The solver wants half the bone: 5 becomes 2.5, the same radius that is later drawn about
  // splitPoint.
  limb.middleLength = middleLength / 2;
  limb.lastLength = lastLength;
  limb.firstJoint = limb.origin->value;  // they stay there when its bones don't meet
  limb.secondJoint = limb.target->value;
  limb.SolveFull();

  Gizmos::DrawLine(limb.origin->value, limb.firstJoint);
  Gizmos::DrawLine(limb.firstJoint, limb.secondJoint);
  Gizmos::DrawLine(limb.secondJoint, limb.target->value);
  DrawHandles(*transform);
  DrawReach(limb.origin->value, firstLength);
  DrawReach(limb.target->value, lastLength);
  DrawReach(limb.splitPoint, limb.middleLength);
}

}  // namespace halvorn

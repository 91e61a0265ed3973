/*
 * Turns shared points into frames for the bones of a limb and carries those frames over to the
 * objects that show them. A PointFrame derives its axes when it is refreshed, and a ChainBone
 * refreshes its segment before it writes or captures an object. Writing applies a bone's two
 * offsets; capturing and the Shown methods run the same sum backwards, so they have to change
 * together.
 */
#include "halvorn/animation/limbs/PoseElement.h"

namespace halvorn {

const Quaternion ChainBone::kAlongBone = Quaternion::LookRotation(Vector3::Right, Vector3::Back);
const Quaternion ChainBone::kHanging = Quaternion::AngleAxis(-90, Vector3::Forward);

ChainBone ChainBone::Between(const SharedPoint& from, const SharedPoint& to,
                             const SharedPoint& hinge) {
  return {.segment = std::make_shared<PointFrame>(from, to, hinge), .rotationOffset = kAlongBone};
}

ChainBone ChainBone::Hanging(const std::shared_ptr<PoseNode>& end) {
  // This turn and its inverse as the offset cancel out, so the object starts unturned.
  end->rotationCell->value = kHanging;
  return {.segment = end, .rotationOffset = Quaternion::Inverse(kHanging)};
}

Quaternion PointFrame::ComputeRotation() {
  if (useFixedRotation) return fixedRotation;
  const Vector3 from = origin->value;
  // A direction is taken as it is, so it needs length 1 for ToLocal and ToWorld to undo each
  // other.
  const Vector3 x = targetIsDirection ? target->value : (target->value - from).Normalized();
  const Vector3 side = poleIsDirection ? pole->value : pole->value - from;
  const Vector3 across = Vector3::Cross(x, side).Normalized();
  // The three axes stay as well, so ToLocal and ToWorld agree with the turn that is kept.
  if (across == Vector3::Zero) return rotation_;  // the pole lies in the line: it stays as it was
  axisX = x;
  // With x (1, 0, 0) and a pole of (0, 1, 0), across is (0, 0, 1) and y is the pole; under
  // secondAxisY y becomes (0, 0, -1) and z the pole.
  axisY = secondAxisY ? -across : Vector3::Cross(across, x);
  axisZ = secondAxisY ? Vector3::Cross(x, axisY) : across;
  return Quaternion::LookRotation(axisZ, axisY);
}

Vector3 PointFrame::ToLocal(Vector3 point) const {
  const Vector3 way = point - origin->value;
  return {Vector3::Dot(way, axisX), Vector3::Dot(way, axisY), Vector3::Dot(way, axisZ)};
}

Vector3 PointFrame::ToWorld(Vector3 local) const {
  return axisX * local.x + axisY * local.y + axisZ * local.z + origin->value;
}

void ChainBone::WritePoseBlended(float blend) const {
  // Comes before the early return, since gizmos ask the segment even where nothing is bound.
  segment->Refresh();
  if (!boundTransform || blend >= 1) return;
  const Quaternion frame = segment->GetRotation();
  Vector3 position = segment->GetPosition() + frame * positionOffset;
  Quaternion rotation = frame * rotationOffset;
  if (blend > 0) {
    position = Vector3::Lerp(position, boundTransform->Position(), blend);
    rotation = Quaternion::Slerp(rotation, boundTransform->Rotation(), blend);
  }
  boundTransform->SetPositionAndRotation(position, rotation);
}

Vector3 ChainBone::ShownStart() const {
  const Quaternion frame = boundTransform->Rotation() * Quaternion::Inverse(rotationOffset);
  return boundTransform->Position() - frame * positionOffset;
}

Vector3 ChainBone::ShownEnd() const {
  const Quaternion frame = boundTransform->Rotation() * Quaternion::Inverse(rotationOffset);
  return ShownStart() + frame * Vector3::Right * length;
}

void ChainBone::CaptureOffset() {
  if (!boundTransform) return;
  segment->Refresh();
  const Quaternion back = Quaternion::Inverse(segment->GetRotation());
  positionOffset = back * (boundTransform->Position() - segment->GetPosition());
  rotationOffset = back * boundTransform->Rotation();
}

}  // namespace halvorn

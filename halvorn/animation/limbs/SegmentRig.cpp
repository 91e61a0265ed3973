/*
 * Poses a limb towards its target and passes the result to the objects bound to its bones. In a
 * frame the base class runs first, then SolveSegments works from the root taken in Pose, then the
 * bones write their objects, blended with what animation left there. Outside play the same solving
 * serves to record how the objects lie beside the bones. The later half fits capsules, bodies and
 * hinges to the objects as they stand at that moment, so that the limb can fall.
 */
#include "halvorn/animation/limbs/SegmentRig.h"

#include <algorithm>

#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/graphics/Gizmos.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/motion/MotionDebugLog.h"
#include "halvorn/util/motion/VectorOps.h"

namespace halvorn {

DESCRIBE(SegmentRig,
         FIELDS(boundTransforms, animationBlend, keepsOffsets, positionOffsets, rotationOffsets))

// ---- Reaching ----------------------------------------------------------------------------------

void SegmentRig::KitUpdate(float dt) {
  TargetHandle::KitUpdate(dt);
  Pose(dt);
  for (const ChainBone& bone : bones) bone.WritePoseBlended(animationBlend);
}

void SegmentRig::Pose(float dt) {
  outOfReach = false;
  rootPosition = transform->Position();
  rootRotation = frameTurn * transform->Rotation();
  SolveSegments(dt);
}

// Measures from rootPosition, which Pose sets, so it belongs inside SolveSegments.
Vector3 SegmentRig::Goal(Vector3 wanted, float least) const {
  return clampToReach ? VectorOps::ClampDistance(wanted, rootPosition, least, maxDistance) : wanted;
}

void SegmentRig::ResetPose() {
  MotionDebugLog::Log(*this, "is posed at once");
  TargetHandle::ResetPose();
  // Gives the solver a whole second; the bound objects follow at the next KitUpdate.
  Pose(1);
}

void SegmentRig::Rebuild() {
  TargetHandle::Rebuild();
  if (boundTransforms.size() > bones.size()) Log::Warning("A limb has fewer bones than that", this);
  // Pads a short list with empty refs, so that index i is valid for each bone below.
  boundTransforms.resize(bones.size());
  for (std::size_t i = 0; i < bones.size(); ++i) {
    bones[i].boundTransform = boundTransforms[i];
    // Both lists must reach this bone: with 3 positions and 2 rotations recorded, the third bone
    // keeps the offsets it has.
    if (!keepsOffsets || i >= std::min(positionOffsets.size(), rotationOffsets.size())) continue;
    bones[i].positionOffset = positionOffsets[i];
    bones[i].rotationOffset = rotationOffsets[i];
  }
}

void SegmentRig::OnFieldsChanged() {
  TargetHandle::OnFieldsChanged();
  // Not during play, when the objects stand as they were posed and no longer as the prefab shows
  // them.
  if (!Application::isPlaying && keepsOffsets) CaptureOffsets();
}

void SegmentRig::CaptureOffsets() {
  Rebuild();
  SetTarget(target ? target->Position() : transform->TransformPoint(localOffset),
            target ? target->Rotation() : transform->Rotation() * localRotation);
  // Moves the bones and leaves the objects where the prefab has them; the difference is what gets
  // recorded.
  Pose(1);
  positionOffsets.clear();
  rotationOffsets.clear();
  for (ChainBone& bone : bones) {
    bone.CaptureOffset();
    // An unbound bone adds its offsets too, so the lists stay in step with the bones.
    positionOffsets.push_back(bone.positionOffset);
    rotationOffsets.push_back(bone.rotationOffset);
  }
}

void SegmentRig::OnDrawGizmos() {
  Gizmos::color = outOfReach ? Color(1, 0.4f, 0.3f) : Color(0.5f, 0.9f, 1);
  for (const ChainBone& bone : bones) {
    const Vector3 from = bone.segment->GetPosition();
    Gizmos::DrawLine(from, from + bone.segment->GetRotation() * Vector3::Right * bone.length);
  }
  Gizmos::DrawWireSphere(targetPosition, 0.05f);
}

// ---- Falling -----------------------------------------------------------------------------------

namespace {

template <class T>
Ref<T> KeepSingle(Transform& bone) {
  const auto present = bone.GetComponents<T>();
  // Goes at once, so that no second component is still there when the next lookup comes.
  for (std::size_t i = 1; i < present.size(); ++i) Object::DestroyImmediate(present[i]);
  return present.empty() ? bone.gameObject->AddComponent<T>() : present.front();
}

}  // namespace

/// A joint bends to one side only, and never straightens quite: one couldn't tell to which.
static JointLimits LimitsBetween(const ChainBone& above, const ChainBone& bone, Vector3 hinge) {
  constexpr float kMost = 45;  // degrees from how it is bent now
  constexpr float kBent = 8;   // degrees that are left
  // Limits count from the present pose. A bend of 30 gives 22 degrees back and 45 onward, {-22,
  // 45}; one of -30 gives {-45, 22}. Below 8 degrees there is no way back.
  const float bend = Vector3::SignedAngle(above.ShownEnd() - above.ShownStart(),
                                          bone.ShownEnd() - bone.ShownStart(), hinge);
  const float back = Mathf::Clamp(std::abs(bend) - kBent, 0.f, kMost);
  return bend < 0 ? JointLimits{-kMost, back} : JointLimits{-back, kMost};
}

void SegmentRig::BuildRagdoll() {
  const ChainBone* above = nullptr;
  for (const ChainBone& bone : bones) {
    // The next bone then joins to the last one that has an object.
    if (!bone.boundTransform) continue;
    // Comes first because it adds the body that the joints of this bone and the next need. The
    // division turns metres into the object's space: 0.5 at scale 2 is 0.25.
    FitCapsule(bone.boundTransform, bone.rotationOffset,
               bone.length / bone.boundTransform->LossyScale().y);
    // The y axis of the bone, as the object sees it.
    const Vector3 hinge = Quaternion::Inverse(bone.rotationOffset) * Vector3::Up;
    if (above) {
      const Transform& at = *bone.boundTransform;
      AddHingeJoint(bone.boundTransform, above->boundTransform->GetComponent<Rigidbody>(), hinge);
      // Replaces the even limits that AddHingeJoint sets. The hinge goes to world space, where
      // ShownStart and ShownEnd measure.
      at.GetComponent<HingeJoint>()->limits = LimitsBetween(*above, bone, at.Rotation() * hinge);
    }
    above = &bone;
  }
}

Ref<CapsuleCollider> SegmentRig::SetCapsule(Ref<Transform> bone, float height, float radius) {
  if (!bone) return {};
  const auto capsule = KeepSingle<CapsuleCollider>(*bone);
  KeepSingle<Rigidbody>(*bone);
  capsule->SetHeight(height);
  capsule->SetRadius(radius);
  return capsule;
}

void SegmentRig::FitCapsule(Ref<Transform> bone, Quaternion rotationOffset, float length) {
  constexpr float kThickness = 0.2f;  // of its length
  if (!bone) return;
  if (length == 0) length = 1;
  const auto capsule = SetCapsule(bone, length, length * kThickness);
  // With an offset of Inverse(kHanging) this is (0, -1, 0): the capsule takes Y, and at length 0.4
  // its centre is (0, -0.2, 0), so it begins at the object.
  const Vector3 along = Quaternion::Inverse(rotationOffset) * Vector3::Right;
  const Vector3 size(std::abs(along.x), std::abs(along.y), std::abs(along.z));
  using Axis = CapsuleCollider::Axis;
  // A capsule lies along one of the object's own axes, so the nearest is chosen; Z wins a tie for
  // the longest.
  const Axis axis = size.x > size.y && size.x > size.z ? Axis::X
                    : size.y > size.z                  ? Axis::Y
                                                       : Axis::Z;
  const Vector3 unit = axis == Axis::X   ? Vector3::Right
                       : axis == Axis::Y ? Vector3::Up
                                         : Vector3::Forward;
  capsule->SetDirection(axis);
  capsule->SetCenter(unit * (Mathf::Sign(Vector3::Dot(along, unit)) * length / 2));
}

void SegmentRig::AddHingeJoint(Ref<Transform> bone, Ref<Rigidbody> connected, Vector3 axis) {
  if (!bone || !connected) return;
  // Joints of other kinds go too, or the bone would be held twice.
  for (const auto& old : bone->GetComponents<Joint>()) Object::DestroyImmediate(old);
  const auto joint = bone->gameObject->AddComponent<HingeJoint>();
  joint->useLimits = true;
  joint->limits = {-45, 45};
  joint->axis = axis;
  joint->connectedBody = connected;
}

void SegmentRig::ConnectCharacterJoint(Ref<Transform> bone, Ref<Rigidbody> connected) {
  // A joint that is there already keeps its settings and changes its body; joints of other kinds
  // stay.
  if (bone && connected) KeepSingle<CharacterJoint>(*bone)->connectedBody = connected;
}

}  // namespace halvorn

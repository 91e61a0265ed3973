#include "halvorn/animation/bodies/PoseKeeper.h"

#include <algorithm>

#include "engine/base/Text.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/kit/SpringFollowers.h"
#include "halvorn/animation/limbs/SegmentRig.h"
#include "halvorn/animation/walkers/WalkerBodyComponent.h"
#include "halvorn/util/motion/MotionDebugLog.h"

namespace halvorn {

DESCRIBE(SimplePoseKeeper, FIELDS(holdPose, returnTime), CALLS(EnableRagdoll, DisableRagdoll))
DESCRIBE(PoseKeeper, FIELDS(driver), CALLS(FreezeBody))

void SimplePoseKeeper::Start() {
  CollectBodies();
  SetKinematic(true);
}

void SimplePoseKeeper::CollectBodies() {
  records_.clear();
  for (const auto& body : GetComponentsInChildren<Rigidbody>())
    if (body->gameObject != gameObject) records_.push_back({body->transform, body, {}});
  SavePose();
  if (*MotionDebugLog::enabled)
    MotionDebugLog::Log(*this, Text("has ", records_.size(), " bones with a body"));
}

void SimplePoseKeeper::SavePose() {
  for (BodyPoseRecord& record : records_) {
    if (!record.transform) continue;
    record.position = record.transform->Position();
    record.rotation = record.transform->Rotation();
  }
}

void SimplePoseKeeper::SetKinematic(bool kinematic) {
  const auto own = GetComponent<Rigidbody>();
  for (BodyPoseRecord& record : records_) {
    if (!record.body) continue;
    Rigidbody& bone = *record.body;
    bone.SetKinematic(kinematic);
    if (kinematic)
      Destroy(record.glide);  // an animation moves it in each frame
    else if (!bone.GetComponent<SmoothMotion>())
      record.glide = bone.gameObject->AddComponent<SmoothMotion>();
    // They take the pose as it is when they come on: their limits count from there.
    for (const auto& joint : bone.GetComponents<Joint>()) joint->SetEnabled(!kinematic);
    // Held bones would push their own body away.
    for (const auto& collider : bone.GetComponents<Collider>())
      for (const auto& its : GetComponents<Collider>())
        Physics::IgnoreCollision(collider, its, kinematic);
    if (kinematic || !own) continue;
    bone.SetVelocity(own->GetPointVelocity(bone.WorldCenterOfMass()));
    bone.SetAngularVelocity(own->AngularVelocity());
  }
}

void SimplePoseKeeper::EnableRagdoll() {
  if (!ragdollActive_) SavePose();  // the next step may come a frame later
  SetKinematic(false);
  ragdollActive_ = true;
}

void SimplePoseKeeper::DisableRagdoll() {
  SetKinematic(true);
  if (!std::exchange(ragdollActive_, false)) SavePose();  // otherwise it has that of the last step
  held_ = 1;
}

/// An animator writes its bones in each frame, also while they are limp.
void SimplePoseKeeper::KitUpdate(float dt) {
  if (!ragdollActive_ && !holdPose)
    held_ = returnTime > 0 ? std::max(0.f, held_ - dt / returnTime) : 0;
  const float share = ragdollActive_ || holdPose ? 1 : Mathf::SmoothStep(0, 1, held_);
  if (share == 0) return;
  for (const BodyPoseRecord& record : records_) {
    if (!record.transform) continue;
    Transform& bone = *record.transform;
    if (bone.Position() == record.position && bone.Rotation() == record.rotation) continue;
    bone.SetPositionAndRotation(Vector3::Lerp(bone.Position(), record.position, share),
                                Quaternion::Slerp(bone.Rotation(), record.rotation, share));
  }
}

// ---- Bodies that walk --------------------------------------------------------------------------

void PoseKeeper::Start() {
  if (!driver) driver = GetComponent<WalkerBodyComponent>();
  SimplePoseKeeper::Start();
}

/// Its bones get bodies, and hang on that of the walker.
void PoseKeeper::LetHang(SegmentRig& leg, Rigidbody& body) {
  constexpr float kWeight = 0.25f;  // of the body's; lighter bones are pressed into the floor
  constexpr float kThin = 0.5f;     // of a fitted capsule; on a whole one a limp limb hovers
  for (const ChainBone& bone : leg.Bones())
    if (const auto at = bone.boundTransform)
      built_.push_back({at, at->gameObject->layer, at->GetComponents<Collider>()});
  leg.BuildRagdoll();
  SegmentRig::ConnectCharacterJoint(leg.Bones().front().boundTransform, &body);
  for (const ChainBone& bone : leg.Bones()) {
    if (!bone.boundTransform) continue;
    bone.boundTransform->gameObject->layer = gameObject->layer;
    bone.boundTransform->GetComponent<Rigidbody>()->SetMass(body.Mass() * kWeight);
    const auto capsule = bone.boundTransform->GetComponent<CapsuleCollider>();
    capsule->SetRadius(capsule->Radius() * kThin);
  }
}

void PoseKeeper::EnableRagdoll() {
  const auto body = driver ? driver->GetComponent<Rigidbody>() : nullptr;
  if (body && !ragdollActive()) {
    for (const TargetHandle& handle : Alive(driver->LegHandles())) {
      const auto limb = handle.GetComponent<SegmentRig>();
      const Ref<Transform> first = limb ? limb->Bones().front().boundTransform : nullptr;
      if (first && !first->GetComponent<Rigidbody>()) LetHang(*limb, *body);
    }
    if (!built_.empty()) CollectBodies();
  }
  SimplePoseKeeper::EnableRagdoll();
}

void PoseKeeper::DisableRagdoll() {
  SimplePoseKeeper::DisableRagdoll();
  for (const LimpBone& bone : built_) {
    if (!bone.transform) continue;
    for (const auto& joint : bone.transform->GetComponents<Joint>()) DestroyImmediate(joint);
    for (const auto& collider : bone.transform->GetComponents<Collider>())
      if (std::ranges::find(bone.colliders, collider) == bone.colliders.end())
        DestroyImmediate(collider);
    DestroyImmediate(bone.transform->GetComponent<Rigidbody>());
    for (Collider& collider : Alive(bone.colliders)) collider.SetEnabled(true);  // if it was held
    bone.transform->gameObject->layer = bone.layer;
  }
  built_.clear();
  CollectBodies();
}

void PoseKeeper::FreezeBody() {
  EnableRagdoll();
  if (!driver) return;
  driver->SetEnabled(false);
  for (TargetHandle& handle : Alive(driver->LegHandles())) handle.SetEnabled(false);
  for (const auto& carrier : driver->GetComponents<OffsetFollower>()) carrier->SetEnabled(false);
  // What carries a body that hangs elsewhere stays where it is; otherwise it is part of what falls.
  const auto body = driver->GetComponent<Rigidbody>();
  if (body && !driver->transform->IsChildOf(*transform)) body->SetKinematic(true);
}

}  // namespace halvorn

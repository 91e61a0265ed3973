/*
 * Keeps the pose that something reaches for up to date: KitUpdate takes it from the target, or
 * works the rest pose out anew while nobody has set one, and then runs the rebuild and reset
 * hooks. Without a target, a pose that the owner gives to SetTarget stays until the next call.
 */
#include "halvorn/animation/kit/TargetHandle.h"

#include "engine/scene/Describe.h"
#include "halvorn/util/motion/MotionDebugLog.h"
#include "halvorn/util/motion/VectorOps.h"

namespace halvorn {

DESCRIBE(TargetHandle, FIELDS(target, localOffset, localRotation, maxDistance, clampToReach),
         CALLS(SnapToParentPose, MarkDirty))

void TargetHandle::OnEnable() {
  MotionKitBehaviour::OnEnable();
  needsReset = true;
  if (!target) Rest();
}

void TargetHandle::Rest() {
  SetTarget(transform->TransformPoint(localOffset), transform->Rotation() * localRotation);
  // Comes after SetTarget, which clears it.
  rests_ = true;
}

void TargetHandle::SetTarget(Vector3 position, Quaternion rotation) {
  rests_ = false;
  targetPosition = outputPosition = position;
  targetRotation = rotation;
}

void TargetHandle::SnapToParentPose() {
  if (const Ref<Transform> parent = transform->Parent())
    SetTarget(parent->TransformPoint(localOffset), parent->Rotation() * localRotation);
  else
    SetTarget(localOffset, localRotation);
}

void TargetHandle::ClampToReach() {
  outputPosition =
      clampToReach ? VectorOps::ClampDistanceMax(targetPosition, transform->Position(), maxDistance)
                   : targetPosition;
}

void TargetHandle::Rebuild() {
  MotionDebugLog::Log(*this, "works out its sizes");
  needsRebuild = false;
}

void TargetHandle::RunHooks() {
  // Sizes come first, so that an overridden ResetPose finds them already worked out.
  if (needsRebuild) Rebuild();
  if (needsReset) ResetPose();
}

void TargetHandle::KitUpdate(float) {
  if (target)
    SetTarget(target->Position(), target->Rotation());
  else if (rests_)
    Rest();  // its owner may have gone on
  RunHooks();
}

}  // namespace halvorn

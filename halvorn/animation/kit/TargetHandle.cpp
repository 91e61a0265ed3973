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
  if (!target)
    SetTarget(transform->TransformPoint(localOffset), transform->Rotation() * localRotation);
}

void TargetHandle::SetTarget(Vector3 position, Quaternion rotation) {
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
  if (needsRebuild) Rebuild();
  if (needsReset) ResetPose();
}

void TargetHandle::KitUpdate(float) {
  if (target) SetTarget(target->Position(), target->Rotation());
  RunHooks();
}

}  // namespace halvorn

#include "halvorn/animation/bodies/PoseBlend.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(PoseSampler, FIELDS(owner))
DESCRIBE(PoseBlend, FIELDS(weight, samplerOrder, restoreEachFrame, skipOwnObject, rootOffset))

void PoseSampler::KitUpdate(float) {
  // Without it, bones drift: what they do then is not their animation.
  if (owner && owner->isActiveAndEnabled()) owner->Sample();
}

void PoseBlend::Start() {
  const auto sampler = gameObject->AddComponent<PoseSampler>();
  sampler->order = samplerOrder;
  sampler->owner = this;
  for (const auto& bone : GetComponentsInChildren<Transform>())
    if (!skipOwnObject || bone->gameObject != gameObject) records_.push_back({bone, {}, {}});
  Sample();
}

void PoseBlend::Sample() {
  std::erase_if(records_, [](const PoseRecord& record) { return !record.transform; });
  for (PoseRecord& record : records_) {
    record.localPosition = record.transform->LocalPosition();
    record.localRotation = record.transform->LocalRotation();
  }
}

void PoseBlend::KitUpdate(float) {
  Vector3 offset = rootOffset;
  for (const PoseRecord& record : records_) {
    if (!record.transform) continue;
    Transform& bone = *record.transform;
    const Vector3 from = record.localPosition + std::exchange(offset, Vector3::Zero);
    bone.SetLocalPosition(Vector3::LerpUnclamped(from, bone.LocalPosition(), weight));
    bone.SetLocalRotation(Quaternion::Slerp(record.localRotation, bone.LocalRotation(), weight));
  }
}

/// Something else may have moved the bones meanwhile.
void PoseBlend::OnEnable() {
  MotionKitBehaviour::OnEnable();
  Update();
}

/// Clips write only what they move: all else begins each frame where it was.
void PoseBlend::Update() {
  if (!restoreEachFrame) return;
  for (const PoseRecord& record : records_) {
    if (!record.transform) continue;
    record.transform->SetLocalPosition(record.localPosition);
    record.transform->SetLocalRotation(record.localRotation);
  }
}

}  // namespace halvorn

#include "halvorn/animation/bodies/PoseBlend.h"

#include <array>
#include <bit>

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
  for (PoseRecord& record : records_) {
    if (!record.transform) continue;
    Transform& bone = *record.transform;
    const Vector3 from = record.localPosition + std::exchange(offset, Vector3::Zero);
    bone.SetLocalPosition(Vector3::LerpUnclamped(from, bone.LocalPosition(), weight));
    bone.SetLocalRotation(Quaternion::Slerp(record.localRotation, bone.LocalRotation(), weight));
    record.shownPosition = bone.LocalPosition();
    record.shownRotation = bone.LocalRotation();
  }
}

/// Something else may have moved the bones meanwhile.
void PoseBlend::OnEnable() {
  MotionKitBehaviour::OnEnable();
  if (restoreEachFrame)
    for (const PoseRecord& record : records_) record.Restore();
}

/// Clips write only what they move: all else begins each frame where it was. What has moved in a
/// fixed step since, as bodies and the legs of walkers do, stays there.
void PoseBlend::Update() {
  if (!restoreEachFrame) return;
  using Numbers = std::array<float, 4>;  // rotations count as equal when they are nearly so
  for (const PoseRecord& record : records_)
    if (record.transform && record.transform->LocalPosition() == record.shownPosition &&
        std::bit_cast<Numbers>(record.transform->LocalRotation()) ==
            std::bit_cast<Numbers>(record.shownRotation))
      record.Restore();
}

void PoseBlend::PoseRecord::Restore() const {
  if (!transform) return;
  transform->SetLocalPosition(localPosition);
  transform->SetLocalRotation(localRotation);
}

}  // namespace halvorn

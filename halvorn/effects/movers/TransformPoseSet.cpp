#include "halvorn/effects/movers/TransformPoseSet.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(TransformPoseSet, FIELDS(transforms), CALLS(CopyPoseFrom))

void TransformPoseSet::CopyPoses(const std::vector<Ref<Transform>>& from) {
  if (from.size() != transforms.size()) return;
  for (std::size_t i = 0; i < from.size(); ++i) {
    if (!transforms[i] || !from[i]) continue;
    const Vector3 position = from[i]->Position();
    transforms[i]->SetRotation(from[i]->Rotation());
    transforms[i]->SetPosition(position);
  }
}

}  // namespace halvorn

/*
 * Copies world poses from one list of transforms to another, paired by index.
 */
#include "halvorn/effects/movers/TransformPoseSet.h"

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(TransformPoseSet, FIELDS(transforms), CALLS(CopyPoseFrom))

void TransformPoseSet::CopyPoses(const std::vector<Ref<Transform>>& from) {
  if (from.size() != transforms.size())
    return Log::Warning(Text("It has ", transforms.size(), " parts, but should take the pose of ",
                             from.size(), ", and stays as it is"),
                        this);
  // World poses are set in list order: a parent moved after its child would carry the child off
  // again. Pairs with a missing side are left out.
  for (std::size_t i = 0; i < from.size(); ++i) {
    if (!transforms[i] || !from[i]) continue;
    const Vector3 position = from[i]->Position();
    transforms[i]->SetRotation(from[i]->Rotation());
    transforms[i]->SetPosition(position);
  }
}

}  // namespace halvorn

#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// The parts of a model, so that another one can take over how they stand: a wreck the pose of the
/// machine that it was.
class TransformPoseSet : public Behaviour {
 public:
  std::vector<Ref<Transform>> transforms;  ///< parents before their children

  /// Only warns unless there are as many on both sides.
  void CopyPoseFrom(Ref<TransformPoseSet> other) { CopyPoses(other->transforms); }
  void CopyPoses(const std::vector<Ref<Transform>>& from);

 private:
  TYPE(TransformPoseSet, Behaviour)
};

}  // namespace halvorn

#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Lets pieces face a target, or away from the middle that they hang on.
class PieceAligner : public Behaviour {
 public:
  std::vector<Ref<Transform>> pieces;
  Ref<Transform> target;
  bool outwardMode = false;  ///< away from their parent, not to the target
  bool maskAxes = false;
  Vector3 axisMask;  ///< other than 0 for axes along which they don't look

 protected:
  void Update() override;

  TYPE(PieceAligner, Behaviour)
};

}  // namespace halvorn

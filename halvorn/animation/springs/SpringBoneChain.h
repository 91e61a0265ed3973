#pragma once

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A chain of bones that hangs loose while it is enabled.
class SpringBoneChain : public Behaviour {
 public:
  Vector3 force;  ///< pushes it, in the world

  TYPE(SpringBoneChain, Behaviour)
};

}  // namespace halvorn

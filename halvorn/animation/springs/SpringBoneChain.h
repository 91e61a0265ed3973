#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A chain of bones that hangs loose while it is enabled.
class SpringBoneChain : public Behaviour {
  TYPE(SpringBoneChain, Behaviour)
};

}  // namespace halvorn

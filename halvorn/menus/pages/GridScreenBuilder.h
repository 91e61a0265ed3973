#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Lists on the overview what the level holds.
class GridScreenBuilder : public Behaviour {
 public:
  void Build() {}

  TYPE(GridScreenBuilder, Behaviour)
};

}  // namespace halvorn

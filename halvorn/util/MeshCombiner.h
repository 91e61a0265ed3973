#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// When it starts, merges all meshes on and below it into one for each material, and switches their
/// own renderers off. For groups that never move.
class MeshCombiner : public Behaviour {
 protected:
  void Start() override;

  TYPE(MeshCombiner, Behaviour)
};

}  // namespace halvorn

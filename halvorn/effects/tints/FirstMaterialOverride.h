#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Material;
}

namespace halvorn {

/// Gives something another first material once, for good, and is gone: put below a thing, it makes
/// a variant of it.
class FirstMaterialOverride : public Behaviour {
 public:
  Ref<Material> material;
  Ref<Transform> host;        ///< what gets it; none for its own object
  bool removeObject = false;  ///< its own object goes, too

 protected:
  void Start() override;

  TYPE(FirstMaterialOverride, Behaviour)
};

}  // namespace halvorn

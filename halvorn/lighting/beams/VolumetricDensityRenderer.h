#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Renderer;
}

namespace halvorn {

/// Dense air in the shape of its object's mesh. The renderer itself may be off. Lit as a
/// VolumetricDensityVolume is.
class VolumetricDensityRenderer : public Behaviour {
 public:
  float weight = 1;  ///< share of the light that a metre takes
  /// 1 fills a closed mesh, 0 takes as much away there. 2 fills all that is seen behind an open
  /// one, such as the face of a pool, and 3 all before it.
  int drawPass = 1;

  Ref<Renderer> TargetRenderer() const { return targetRenderer_; }

  static const std::vector<VolumetricDensityRenderer*>& All();

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  Ref<Renderer> targetRenderer_;

  TYPE(VolumetricDensityRenderer, Behaviour)
};

}  // namespace halvorn

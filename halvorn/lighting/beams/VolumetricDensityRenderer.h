#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Renderer;
}

namespace halvorn {

/// Dense air in the shape of its object's mesh, which has to be closed. The renderer itself may be
/// off. Lit as a VolumetricDensityVolume is, but lamps shine through it as if it weren't there.
class VolumetricDensityRenderer : public Behaviour {
 public:
  float weight = 1;  ///< share of the light that a metre takes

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

#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Lets the camera of its object see beams of light in the air.
class VolumetricLightCamera : public Behaviour {
 public:
  int resolutionMode = 1;  ///< 1 or 2, as the options want it; beams are as fine and cheap in both

 protected:
  void OnPreCull() override;
  void OnDisable() override;

 private:
  TYPE(VolumetricLightCamera, Behaviour)
};

}  // namespace halvorn

#include "halvorn/lighting/beams/VolumetricLightCamera.h"

#include "engine/graphics/Camera.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(VolumetricLightCamera, FIELDS(resolutionMode))

void VolumetricLightCamera::OnPreCull() {
  GetComponent<Camera>()->beamDivisor = 4 * resolutionMode;
}

void VolumetricLightCamera::OnDisable() { GetComponent<Camera>()->beamDivisor = 0; }

}  // namespace halvorn

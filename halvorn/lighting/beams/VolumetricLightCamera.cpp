/*
 * Turns on showsBeams of the camera before it culls, and off again when disabled; both need a
 * Camera on the same object.
 */
#include "halvorn/lighting/beams/VolumetricLightCamera.h"

#include "engine/graphics/Camera.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(VolumetricLightCamera, FIELDS(resolutionMode))

void VolumetricLightCamera::OnPreCull() { GetComponent<Camera>()->showsBeams = true; }

void VolumetricLightCamera::OnDisable() { GetComponent<Camera>()->showsBeams = false; }

}  // namespace halvorn

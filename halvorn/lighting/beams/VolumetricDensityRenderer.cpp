/*
 * Keeps a shared list of the enabled shapes that have a Renderer on their object. One without it
 * logs an error and stays out, so whoever walks All() finds a target that was there on enabling.
 */
#include "halvorn/lighting/beams/VolumetricDensityRenderer.h"

#include "engine/base/Log.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(VolumetricDensityRenderer, FIELDS(weight, drawPass))

static std::vector<VolumetricDensityRenderer*> enabledShapes;

const std::vector<VolumetricDensityRenderer*>& VolumetricDensityRenderer::All() {
  return enabledShapes;
}

void VolumetricDensityRenderer::OnEnable() {
  targetRenderer_ = GetComponent<Renderer>();
  if (!targetRenderer_) return Log::Error("Dense air has no shape to fill", this);
  enabledShapes.push_back(this);
}

void VolumetricDensityRenderer::OnDisable() { std::erase(enabledShapes, this); }

}  // namespace halvorn

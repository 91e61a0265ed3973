#include "halvorn/util/objects/RendererStateCache.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(RendererStateCache, CALLS(Capture))

void RendererStateCache::Capture() {
  targetRenderer = GetComponent<Renderer>();
  if (!targetRenderer) return;
  shadowCastingMode = targetRenderer->shadowCastingMode;
  receiveShadows = targetRenderer->receiveShadows;
  materials = targetRenderer->sharedMaterials();
  baseColours.assign(materials.size(), {});
  for (std::size_t i = 0; i < materials.size(); ++i)
    if (materials[i])
      baseColours[i] = materials[i]->HasProperty("color") ? materials[i]->color() : Color::Black;
}

}  // namespace halvorn

/*
 * Keeps a snapshot of a renderer's materials, colours and shadow settings, and changes renderer
 * and snapshot together. The static functions look for a cache on the renderer's own object;
 * without one they change only the renderer.
 */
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
  // Runs parallel to `materials`: the same index means the same slot, and an empty slot keeps a
  // default colour.
  baseColours.assign(materials.size(), {});
  for (std::size_t i = 0; i < materials.size(); ++i)
    if (materials[i])
      baseColours[i] = materials[i]->HasProperty("color") ? materials[i]->color() : Color::Black;
}

std::vector<Ref<Material>> RendererStateCache::PutOn(Renderer& renderer,
                                                     std::vector<Ref<Material>> materials) {
  const auto cache = renderer.GetComponent<RendererStateCache>();
  // The cache is asked first, because the renderer itself may be wearing the materials of a flash
  // just now.
  const auto last = cache ? cache->materials : renderer.sharedMaterials();
  renderer.SetMaterials(std::move(materials));
  if (!cache) return last;
  cache->Capture();
  // Working materials were made for the previous set, so their users have to start afresh.
  cache->workingMaterials.clear();
  return last;
}

std::vector<Ref<Material>> RendererStateCache::OwnMaterials(Renderer& renderer) {
  const auto own = renderer.materials();
  if (const auto cache = renderer.GetComponent<RendererStateCache>()) {
    cache->materials = own;
    cache->workingMaterials.clear();
  }
  return own;
}

void RendererStateCache::Recolour(const Renderer& renderer, Material& material, PropertyId property,
                                  Color colour) {
  material.SetColor(property, colour);
  const auto cache = renderer.GetComponent<RendererStateCache>();
  // The snapshot holds no input but "color", so other properties need no update here.
  if (!cache || property != PropertyId("color")) return;
  // Materials are compared by identity, and one that fills several slots is updated in each. Both
  // lengths are checked because the lists are public and may differ.
  for (std::size_t i = 0; i < cache->materials.size() && i < cache->baseColours.size(); ++i)
    if (cache->materials[i] == Ref(&material)) cache->baseColours[i] = colour;
}

}  // namespace halvorn

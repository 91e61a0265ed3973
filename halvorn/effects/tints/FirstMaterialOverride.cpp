/*
 * Puts another material in the first slot of a renderer at Start, and in the list its
 * RendererStateCache keeps, then destroys itself or its whole object.
 */
#include "halvorn/effects/tints/FirstMaterialOverride.h"

#include "engine/scene/Describe.h"
#include "halvorn/util/objects/RendererStateCache.h"

namespace halvorn {

DESCRIBE(FirstMaterialOverride, FIELDS(material, host, removeObject), MUST_HAVE(material))

static void ReplaceFirst(std::vector<Ref<Material>>& materials, Ref<Material> material) {
  // A list without materials gets one slot; the further slots of a longer one stay.
  materials.resize(std::max<std::size_t>(materials.size(), 1));
  materials[0] = material;
}

void FirstMaterialOverride::Start() {
  const Ref<Transform> holder = host ? host : transform;
  if (const auto renderer = holder->GetComponent<Renderer>()) {
    auto materials = renderer->sharedMaterials();
    ReplaceFirst(materials, material);
    renderer->SetMaterials(materials);
  }
  // Or the next flash would put the old one back.
  if (const auto cache = holder->GetComponent<RendererStateCache>()) {
    ReplaceFirst(cache->materials, material);
    // Copies made from the old material must go, or the next tint would put them on again.
    cache->workingMaterials.clear();
  }
  removeObject ? Destroy(gameObject) : Destroy(this);
}

}  // namespace halvorn

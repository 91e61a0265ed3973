/*
 * Recolours the meshes below a root as one. Collect walks the active children at Awake and stops
 * at any other TintGroup, which only the recursive calls reach. Each mesh renderer gets a
 * RendererStateCache; painting changes the copies in its workingMaterials, so RestoreAll can put
 * the captured materials back on. A covering material has to come off before a group is painted.
 */
#include "halvorn/effects/tints/TintGroup.h"

#include <algorithm>

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/objects/ColorUtil.h"
#include "halvorn/util/objects/RendererStateCache.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(TintGroup, FIELDS(root))

void TintGroup::Awake() { Collect(root ? *root : *transform); }

void TintGroup::Collect(Transform& from) {
  // The group's own component doesn't end the walk, or a group on its root object would collect
  // nothing.
  if (const auto other = from.GetComponent<TintGroup>(); other && other != Ref(this)) {
    childGroups_.push_back(other);
    return;
  }
  for (const auto& renderer : from.GetComponents<Renderer>()) {
    // Neither lines nor particles.
    if (!renderer->Type().IsA(MeshRenderer::Info()) &&
        !renderer->Type().IsA(SkinnedMeshRenderer::Info()))
      continue;
    renderers_.push_back(renderer);
    caches_.push_back(renderer->gameObject->AddComponent<RendererStateCache>());
  }
  for (Transform* child : from.Children())
    if (child->gameObject->activeSelf()) Collect(*child);
}

void TintGroup::SetMaterialOnAll(Ref<Material> material) {
  isCovered_ = true;
  for (Renderer& renderer : Alive(renderers_)) renderer.SetMaterial(material);
}

void TintGroup::RestoreAll() {
  isCovered_ = false;
  // This takes off a tint as well as a cover. The working copies stay in the cache, and the next
  // paint puts them on again.
  for (RendererStateCache& cache : Alive(caches_)) {
    if (!cache.targetRenderer) continue;
    cache.targetRenderer->SetMaterials(cache.materials);
    cache.targetRenderer->shadowCastingMode = cache.shadowCastingMode;
    cache.targetRenderer->receiveShadows = cache.receiveShadows;
  }
}

/// Whether it has copies of its materials on, which may have other colours.
static bool IsTinted(const RendererStateCache& cache) {
  // Tinted means wearing these very copies, so a renderer under a cover doesn't count.
  const Ref<Renderer>& renderer = cache.targetRenderer;
  return renderer && !cache.workingMaterials.empty() &&
         renderer->sharedMaterials() == cache.workingMaterials;
}

/// Gives each material the colour that belongs to its colour as captured. The copies are kept: in a
/// long fight each hit would make others.
template <class ColorOf>
static void PaintOne(RendererStateCache& cache, ColorOf colorOf) {
  if (!cache.targetRenderer) return;
  auto& materials = cache.workingMaterials;
  // Without copies, they are made from what the renderer wears now; copies that are off are put
  // back on; those already worn are only recoloured.
  if (materials.empty())
    materials = cache.targetRenderer->materials();
  else if (!IsTinted(cache))
    cache.targetRenderer->SetMaterials(materials);
  // The two lists may differ in length: with 3 materials and 2 captured colours, only the first 2
  // are painted.
  for (std::size_t i = 0; i < std::min(materials.size(), cache.baseColours.size()); ++i)
    if (materials[i] && materials[i]->HasProperty("color"))
      materials[i]->SetColor(colorOf(cache.baseColours[i]));
}

template <class ColorOf>
void TintGroup::Paint(ColorOf colorOf) {
  // A renderer without copies yet would otherwise take them from the cover and keep those for
  // later tints.
  if (isCovered_) RestoreAll();
  for (RendererStateCache& cache : Alive(caches_)) PaintOne(cache, colorOf);
}

void TintGroup::SetColor(Color color) {
  tintColor_ = color;
  Paint([&](Color) { return color; });
}

void TintGroup::SetColorRecursive(Color color) {
  for (TintGroup& group : Alive(childGroups_)) group.SetColorRecursive(color);
  SetColor(color);
}

void TintGroup::FadeToCaptured(float amount) {
  // An amount of 0 is the colour last given to SetColor, and 1 each material's own. From white, a
  // black material is light grey, 0.75, at 0.25.
  Paint([&](Color own) { return Color::Lerp(tintColor_, own, amount); });
}

/// Over the colours of its meshes: those would be left in the end.
Routine TintGroup::PaleRoutine(Ref<TintGroup> group, float seconds) {
  ObjectPool::GiveUpChildren(*group->gameObject);
  std::vector<Ref<Material>> materials;
  // The materials are gathered once before the clock starts, so renderers added during the fade
  // don't turn pale.
  for (const auto& renderer : group->GetComponentsInChildren<Renderer>())
    std::ranges::copy(renderer->materials(), std::back_inserter(materials));
  for (TweenClock clock(seconds, false, Easing::InOutCubic); clock.IsRunning(); clock.Advance()) {
    for (Material& material : Alive(materials))
      material.SetColor("highlightColor", ColorUtil::Grey(clock.Progress()));
    co_await NextFrame();
  }
}

void TintGroup::ResetColorsRecursive() {
  for (TintGroup& group : Alive(childGroups_)) group.ResetColorsRecursive();
  // Only tinted renderers are painted: others would get copies for nothing, and covered ones keep
  // their cover.
  for (RendererStateCache& cache : Alive(caches_))
    if (IsTinted(cache)) PaintOne(cache, [](Color own) { return own; });
}

}  // namespace halvorn

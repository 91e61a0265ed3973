#include "halvorn/effects/tints/TintGroup.h"

#include <algorithm>

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/objects/ColorUtil.h"
#include "halvorn/util/objects/RendererStateCache.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(TintGroup, FIELDS(root))

void TintGroup::Awake() { Collect(root ? *root : *transform); }

void TintGroup::Collect(Transform& from) {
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

void TintGroup::CaptureAll() {
  for (RendererStateCache& cache : Alive(caches_)) cache.Capture();
}

void TintGroup::SetMaterialOnAll(Ref<Material> material) {
  for (Renderer& renderer : Alive(renderers_)) renderer.SetMaterial(material);
}

void TintGroup::RestoreAll() {
  for (RendererStateCache& cache : Alive(caches_)) {
    if (!cache.targetRenderer) continue;
    cache.targetRenderer->SetMaterials(cache.materials);
    cache.targetRenderer->shadowCastingMode = cache.shadowCastingMode;
    cache.targetRenderer->receiveShadows = cache.receiveShadows;
    cache.workingMaterials.clear();
  }
}

/// Gives each material the colour that belongs to its colour as captured.
template <class ColorOf>
void TintGroup::Paint(ColorOf colorOf) {
  for (RendererStateCache& cache : Alive(caches_)) {
    if (!cache.targetRenderer) continue;
    auto& materials = cache.workingMaterials;
    if (materials.empty()) materials = cache.targetRenderer->materials();
    for (std::size_t i = 0; i < std::min(materials.size(), cache.baseColours.size()); ++i)
      if (materials[i] && materials[i]->HasProperty("color"))
        materials[i]->SetColor(colorOf(cache.baseColours[i]));
  }
}

void TintGroup::SetColorRecursive(Color color) {
  tintColor_ = color;
  for (TintGroup& group : Alive(childGroups_)) group.SetColorRecursive(color);
  Paint([&](Color) { return color; });
}

void TintGroup::FadeToCaptured(float amount) {
  Paint([&](Color own) { return Color::Lerp(tintColor_, own, amount); });
}

Routine TintGroup::PaleRoutine(Ref<TintGroup> group, float seconds) {
  for (TweenClock clock(seconds, false, Easing::InOutCubic); clock.IsRunning(); clock.Advance()) {
    group->SetColorRecursive(ColorUtil::Grey(clock.Progress()));
    co_await NextFrame();
  }
}

void TintGroup::ResetColorsRecursive() {
  for (TintGroup& group : Alive(childGroups_)) group.ResetColorsRecursive();
  const bool isTinted = std::any_of(caches_.begin(), caches_.end(), [](const auto& cache) {
    return cache && !cache->workingMaterials.empty();
  });
  if (isTinted) Paint([](Color own) { return own; });
}

}  // namespace halvorn

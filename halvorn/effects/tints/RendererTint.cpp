#include "halvorn/effects/tints/RendererTint.h"

#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(RendererTint, FIELDS(renderers, propertyNames, targetColours, duration),
         CALLS(FadeIn, FadeOut, SetColor))

void RendererTint::CaptureColours() {
  recorded_.clear();
  for (Renderer& renderer : Alive(renderers)) {
    const auto& materials = renderer.sharedMaterials();
    for (std::size_t at = 0; at < materials.size(); ++at)
      for (std::size_t i = 0; i < propertyNames.size(); ++i)
        if (materials[at] && materials[at]->HasProperty(propertyNames[i]))
          recorded_.push_back({&renderer, at, i, materials[at]->shader(),
                               materials[at]->GetColor(propertyNames[i])});
  }
}

void RendererTint::SetColor(Color color) {
  for (Renderer& renderer : Alive(renderers))
    for (const Ref<Material>& material : renderer.materials())
      for (const std::string& name : propertyNames)
        if (material && material->HasProperty(name)) material->SetColor(name, color);
  CaptureColours();
}

void RendererTint::Fade(bool towardTarget) {
  towardTarget_ = towardTarget;
  running_ = true;
  elapsed_ = 0;
}

void RendererTint::Update() {
  if (!running_ || Time::timeScale == 0) return;
  elapsed_ += Time::deltaTime;
  running_ = elapsed_ <= duration;
  const float part = running_ && duration > 0 ? elapsed_ / duration : 1;
  const float amount = TweenUtility::Ease01(towardTarget_ ? part : 1 - part, Easing::InOutCubic);
  for (const Entry& entry : recorded_) {
    if (!entry.renderer || entry.property >= targetColours.size()) continue;
    // What it wears now: a hit gives it others, and leaves a flash alone.
    const auto& worn = entry.renderer->sharedMaterials();
    if (entry.material >= worn.size()) continue;
    Ref<Material> material = worn[entry.material];
    if (!material || material->shader() != entry.shader) continue;
    if (!material->owner) material = entry.renderer->materials()[entry.material];
    material->SetColor(propertyNames[entry.property],
                       Color::Lerp(entry.own, targetColours[entry.property], amount));
  }
}

}  // namespace halvorn

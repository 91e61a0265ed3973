/*
 * Blends materials and a lamp between their own look and the stunned one. Awake stores the
 * starting colours and intensity, Turn sets a target, and Update moves towards it until both are
 * equal.
 */
#include "halvorn/bodies/ColourHighlightSwitch.h"

#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/util/objects/RendererStateCache.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(ColourHighlightSwitch, FIELDS(renderers, glowLight, colorProperty))

void ColourHighlightSwitch::Awake() {
  for (Renderer& renderer : Alive(renderers))
    for (const auto& material : RendererStateCache::OwnMaterials(renderer))
      if (material->HasProperty(colorProperty))
        entries_.push_back({&renderer, material, material->GetColor(colorProperty)});
  if (glowLight) baseIntensity_ = glowLight->intensity;
}

void ColourHighlightSwitch::Turn(float target, bool immediate) {
  target_ = target;
  // With current_ already at the target, the next Update has nothing left to do.
  if (immediate) Apply(current_ = target);
}

void ColourHighlightSwitch::Update() {
  if (current_ == target_) return;
  // With an agentValue of 0.5 and frames of 0.02 s a step is 0.04, so a full change takes 25
  // frames.
  const float step = Time::deltaTime / GameSettings::Instance()->agentValue;
  current_ = Mathf::MoveTowards(current_, target_, step);
  Apply(TweenUtility::Ease01(current_, Easing::InOutCubic));
}

void ColourHighlightSwitch::Apply(float amount) {
  const Color stunned = GameSettings::Instance()->agentColor;
  // Mixed from the stored colour, not from the one shown, so repeated blends don't add up.
  for (const auto& [renderer, material, own] : entries_)
    if (renderer && material)
      RendererStateCache::Recolour(*renderer, *material, colorProperty,
                                   Color::Lerp(own, stunned, amount));
  if (glowLight) glowLight->intensity = baseIntensity_ * (1 - amount);
}

}  // namespace halvorn

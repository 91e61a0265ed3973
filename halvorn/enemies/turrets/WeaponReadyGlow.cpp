/*
 * Tints a weapon's materials from startColor towards endColor as its next shot comes near. Start
 * gathers the materials that have the colour property, and Update measures how much of the pause
 * between two shots is over and recolours them.
 */
#include "halvorn/enemies/turrets/WeaponReadyGlow.h"

#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/util/objects/RendererStateCache.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(WeaponReadyGlow, FIELDS(renderers, colorProperty, startColor, endColor, glowFraction),
         NEEDS(WeaponController), MUST_HAVE(renderers))

void WeaponReadyGlow::Start() {
  weapon_ = GetComponent<WeaponController>();
  for (Renderer& renderer : Alive(renderers))
    for (const auto& material : RendererStateCache::OwnMaterials(renderer))
      if (material && material->HasProperty(colorProperty))
        glowing_.emplace_back(&renderer, material);
  SetColor(startColor);
}

void WeaponReadyGlow::SetColor(Color color) const {
  for (const auto& [renderer, material] : glowing_)
    if (renderer && material)
      RendererStateCache::Recolour(*renderer, *material, colorProperty, color);
}

void WeaponReadyGlow::Update() {
  constexpr float kHaste = 1.1f;  // it is there a moment before the shot
  if (!weapon_ || glowFraction <= 0) return;
  if (weapon_->lastFireTime == 0) return SetColor(startColor);
  const float pause = weapon_->nextFireTime - weapon_->lastFireTime;
  // A pause of zero or less counts as over, which also avoids dividing by it.
  const float done = pause > 0 ? (Time::time - weapon_->lastFireTime) / pause : 1;
  // With a glowFraction of 0.5 the first half of the pause stays at 0; when done is 0.75, this
  // gives 0.25 / 0.5 * 1.1 = 0.55 before easing.
  const float glow = Mathf::Clamp01((done - 1 + glowFraction) / glowFraction * kHaste);
  SetColor(Color::Lerp(startColor, endColor, TweenUtility::Ease01(glow, Easing::InOutCubic)));
}

}  // namespace halvorn

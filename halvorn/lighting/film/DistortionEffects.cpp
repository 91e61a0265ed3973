/*
 * Supplies the shader values of effects that bend the picture; each SetValues scales its bending
 * by `amount`, so 0 leaves none. WhirlEffect has no fields of its own to describe and uses
 * SwirlEffect's SetValues.
 */
#include "halvorn/lighting/film/DistortionEffects.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SwirlEffect, FIELDS(distortionRadius, distortionAngle, distortionCentre))
DESCRIBE(WhirlEffect)
DESCRIBE(FisheyeEffect, FIELDS(strengthX, strengthY))
DESCRIBE(EffectPackTwoValueEffect, FIELDS(firstValue, secondValue))

void SwirlEffect::SetValues(Material& material, const RenderTexture& source) {
  constexpr float kLeast = 0.001f;  // at 0 every place would be its middle
  material.SetVector("place", {distortionCentre.x, distortionCentre.y,
                               Mathf::Max(distortionRadius.x, kLeast) * UsualWidth(source),
                               Mathf::Max(distortionRadius.y, kLeast)});
  // At an amount of 1, the usual 50 degrees become about 0.87 radians.
  material.SetFloat("angle", amount * distortionAngle * Mathf::kDeg2Rad);
}

void FisheyeEffect::SetValues(Material& material, const RenderTexture& source) {
  const float bend = amount * 0.15625f;  // of one whose strength is 1
  material.SetVector(
      "bend", {AspectOf(source) * UsualWidth(source) * strengthX * bend, strengthY * bend, 0, 0});
}

void EffectPackTwoValueEffect::SetValues(Material& material, const RenderTexture& source) {
  // The second value isn't scaled: a weaker effect bends less but rises as fast.
  material.SetVector("heat", {amount * firstValue, secondValue, UsualWidth(source), 0});
}

}  // namespace halvorn

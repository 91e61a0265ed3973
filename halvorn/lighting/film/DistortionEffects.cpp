#include "halvorn/lighting/film/DistortionEffects.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SwirlEffect, FIELDS(distortionRadius, distortionAngle, distortionCentre))
DESCRIBE(WhirlEffect)
DESCRIBE(FisheyeEffect, FIELDS(strengthX, strengthY))
DESCRIBE(EffectPackTwoValueEffect, FIELDS(firstValue, secondValue))

void SwirlEffect::SetValues(Material& material, const RenderTexture&) {
  material.SetVector(
      "place", {distortionCentre.x, distortionCentre.y, distortionRadius.x, distortionRadius.y});
  material.SetFloat("angle", distortionAngle * Mathf::kDeg2Rad);
}

void FisheyeEffect::SetValues(Material& material, const RenderTexture& source) {
  constexpr float kBend = 0.15625f;  // of one whose strength is 1
  material.SetVector("bend", {AspectOf(source) * strengthX * kBend, strengthY * kBend, 0, 0});
}

void EffectPackTwoValueEffect::SetValues(Material& material, const RenderTexture&) {
  material.SetVector("heat", {firstValue, secondValue, 0, 0});
}

}  // namespace halvorn

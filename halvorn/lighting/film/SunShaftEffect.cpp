/*
 * Draws what shines into a scratch picture, blackens its edges, smears it away from the sun in
 * steps of growing reach and mixes the result into the source. The edges have to be cleared before
 * the first smear, and two scratch pictures take turns as source and target of the smearing.
 */
#include "halvorn/lighting/film/SunShaftEffect.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SunShaftEffect,
         FIELDS(resolutionLevel, blendMode, sunTransform, radialBlurPasses, shaftColour,
                brightnessThreshold, blurRadius, shaftStrength, maxRadius, useDepth))

struct ShaftPass {
  enum { kSky, kBright, kAwayFromSun, kScreenOver, kAddOver };
};

void SunShaftEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                            Material& material) {
  // Without any place yet, the middle is used with a z of 0, which passes the test for being
  // behind the eye.
  if (sunTransform) sunPlace_ = sunTransform->Position();
  const Vector3 sun =
      sunPlace_ ? GetComponent<Camera>()->WorldToViewportPoint(*sunPlace_) : Vector3(0.5f, 0.5f, 0);
  if (sun.z < 0) return Graphics::Blit(source, target);  // behind the eye

  const int divisor = resolutionLevel == 1 ? 2 : resolutionLevel == 2 ? 1 : 4;
  const Scratch light(*source, divisor);
  material.SetVector("sun", {sun.x, sun.y, AspectOf(*source), maxRadius});
  material.SetVector("threshold", Vector4(brightnessThreshold));
  material.SetFloat("pixelSize", static_cast<float>(divisor));
  Graphics::Blit(source, light, &material, useDepth ? ShaftPass::kSky : ShaftPass::kBright);
  // Else what is bright at the edge would be drawn out without end.
  clearMaterial_ = PrepareMaterial(Shader::Find("effects/black"), clearMaterial_);
  DrawEdgeQuads(light, *clearMaterial_);

  radialBlurPasses = Mathf::Clamp(radialBlurPasses, 1, 4);
  const Scratch other(*light);
  Ref<RenderTexture> from = light, to = other;
  // Each pass draws twice and the swap follows each draw, so `from` holds the newest picture at
  // the end. With blurRadius 2.5 and two passes the radius is 2.5, 15, 30 and 45, each over 768.
  for (int i = 0; i < radialBlurPasses * 2; ++i, std::swap(from, to)) {
    material.SetFloat("radius", blurRadius * (i == 0 ? 1 : static_cast<float>(i) * 6) / 768);
    Graphics::Blit(from, to, &material, ShaftPass::kAwayFromSun);
  }
  material.SetColor("shaftColour", shaftColour);
  material.SetFloat("strength", shaftStrength);
  material.SetTexture("softTexture", from);
  Graphics::Blit(source, target, &material,
                 blendMode == 0 ? ShaftPass::kScreenOver : ShaftPass::kAddOver);
}

}  // namespace halvorn

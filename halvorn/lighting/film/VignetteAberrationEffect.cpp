/*
 * Darkens and softens the edges into a scratch picture, then shifts the colours in a last pass
 * that writes the target. Where neither edge setting is used, the last pass reads the source
 * directly and the scratch picture is spared.
 */
#include "halvorn/lighting/film/VignetteAberrationEffect.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(VignetteAberrationEffect,
         FIELDS(aberrationMode, vignetteStrength, chromaticShift, axialShift, edgeBlur, blurSpread,
                luminanceBias, blurDistance))

struct RimPass {
  enum { kBlur, kVignette, kFringe, kRunningFringe };
};

void VignetteAberrationEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                                      Material& material) {
  // The bias goes in as its inverse, at most 1000, so that 0 doesn't divide by zero.
  material.SetVector(
      "fringe", {chromaticShift, axialShift, blurDistance, 1 / Mathf::Max(luminanceBias, 0.001f)});
  const int pass = aberrationMode == 1 ? RimPass::kRunningFringe : RimPass::kFringe;
  if (edgeBlur == 0 && vignetteStrength == 0)
    return Graphics::Blit(source, target, &material, pass);
  const Scratch darkened(*source);
  DarkenEdges(source, darkened, material);
  Graphics::Blit(darkened, target, &material, pass);
}

void VignetteAberrationEffect::DarkenEdges(Ref<RenderTexture> source, Ref<RenderTexture> target,
                                           Material& material) {
  // Turns a share into a steepness without an upper end: 0 gives 0, 0.5 gives 1, 0.9 gives 9. The
  // limit of 0.99 stops it at 99.
  const auto steep = [](float share) { return 1 / (1 - Mathf::Min(share, 0.99f)) - 1; };
  const Scratch soft(*source, 2);
  if (edgeBlur != 0) {
    Graphics::Blit(source, soft);
    for (int i = 0; i < 2; ++i) Blur(soft, material, RimPass::kBlur, blurSpread * 4 / 512);
  }
  material.SetTexture("softTexture", soft);
  material.SetVector("edges", {steep(vignetteStrength), steep(edgeBlur), 0, 0});
  Graphics::Blit(source, target, &material, RimPass::kVignette);
}

}  // namespace halvorn

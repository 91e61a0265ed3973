/*
 * Draws the picture in one of several styles, chosen by `variant`. The values for all styles are
 * set first, whichever is chosen; then one pass draws the result, except for TwoPass, which draws
 * lines into a scratch picture and finishes from that.
 */
#include "halvorn/lighting/film/MultiModeFilterEffect.h"

#include "engine/graphics/surfaces/Palette.h"
#include "engine/scene/Describe.h"

namespace halvorn {

ENUM(FilterVariant, PresetA, Tunable, Anisotropic, PresetB, TwoParameter, Basic, TwoPass)
DESCRIBE(MultiModeFilterEffect, FIELDS(variant, twoParameterAlternate, twoParameterA, twoParameterB,
                                       tunableA, tunableB, tunableC, twoPassSharp))

struct FilterPass {
  // Most variants are used as pass numbers themselves, so their order must be that of the shader's
  // first passes.
  enum { kPencil = 6, kPen, kLines, kInk };  // the variants come first
};

/// As bright as it can be.
static Vector4 Purest(Color color) {
  // Divides by the largest part, so (0.2, 0.4, 0.5) becomes (0.4, 0.8, 1). The colour must not be
  // black.
  return Vector4(color) / Mathf::Max(Mathf::Max(color.r, color.g), color.b);
}

void MultiModeFilterEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                                   Material& material) {
  material.SetVector("tones", {tunableA, tunableB, Mathf::Max(tunableC, 2.0f), 0});
  material.SetVector("dots", {twoParameterA, Mathf::Max(twoParameterB, 1.0f), 0, 0});
  constexpr float kFarWalls = 0.25f;  // from the air before them to that which lies nearer
  material.SetVector("leading", Purest(Palette::Find("path")));
  material.SetVector(
      "air", Purest(Color::Lerp(Palette::Find("haze3"), Palette::Find("haze2"), kFarWalls)));
  material.SetFloat("fineness", static_cast<float>(Fineness(*source)));
  // Must be asked before the general case, which would draw this variant with its own pass.
  if (variant == FilterVariant::TwoParameter && twoParameterAlternate)
    return Graphics::Blit(source, target, &material, FilterPass::kInk);
  if (variant != FilterVariant::TwoPass)
    return Graphics::Blit(source, target, &material, static_cast<int>(variant));
  const Scratch lines(*source);
  Graphics::Blit(source, lines, &material, FilterPass::kLines);
  Graphics::Blit(lines, target, &material, twoPassSharp ? FilterPass::kPen : FilterPass::kPencil);
}

}  // namespace halvorn

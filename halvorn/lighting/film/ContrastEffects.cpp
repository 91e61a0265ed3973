/*
 * Both effects make a small copy, blur it and lay it over the source in the pass kOver. One copies
 * the picture's own colours, the other a nearness that its material draws first.
 */
#include "halvorn/lighting/film/ContrastEffects.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(LocalContrastEffect, FIELDS(intensity, threshold, blurSpread))
DESCRIBE(DepthContourEffect, FIELDS(intensity, softness, blurSpread))

void LocalContrastEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                                 Material& material) {
  enum { kBlur, kOver };
  const Scratch half(*source, 2), soft(*source, 4);
  Graphics::Blit(source, half);
  Graphics::Blit(half, soft);
  // Divided by the small copy's height, a spread in its pixels becomes a share of the picture.
  const float pixel = static_cast<float>(Fineness(*source)) / static_cast<float>(soft->height());
  Blur(soft, material, kBlur, blurSpread * 4 * pixel);
  material.SetTexture("softTexture", soft);
  material.SetVector("contrast", {intensity, threshold, 0, 0});
  Graphics::Blit(source, target, &material, kOver);
}

void DepthContourEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                                Material& material) {
  enum { kBlur, kNearness, kOver };
  const Scratch near(source->width() / 2, source->height() / 2, RenderTextureFormat::RGHalf);
  Graphics::Blit(source, near, &material, kNearness);
  // A softness of 0 or less leaves the nearness unblurred, and one above kMostBlurs adds nothing.
  for (int i = 0; i < Mathf::Min(softness, kMostBlurs); ++i)
    Blur(near, material, kBlur, blurSpread * 8 / 512);
  material.SetTexture("nearTexture", near);
  material.SetFloat("intensity", intensity);
  Graphics::Blit(source, target, &material, kOver);
}

}  // namespace halvorn

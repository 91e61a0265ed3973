/*
 * Five effects that each turn a source picture into a target one with the material they are given.
 * Four of them work from the present picture alone, mostly in smaller scratch textures that are
 * blurred and then copied or laid over the source. AccumulationBlurEffect instead keeps a texture
 * from one call to the next and mixes each new picture into it.
 */
#include "halvorn/lighting/film/BlurEffects.h"

#include <array>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"

namespace halvorn {

ENUM(BlurKind, Standard, Alternate)
ENUM(BloomResolution, Low, High)
DESCRIBE(FastBlurEffect, FIELDS(downsample, blurSize, blurIterations, blurKind))
DESCRIBE(FastBloomEffect,
         FIELDS(threshold, intensity, blurSize, resolution, blurIterations, blurKind))
DESCRIBE(TapBlurEffect, FIELDS(iterations, spread))
DESCRIBE(TiltBlurEffect, FIELDS(irisMode, qualityLevel, focusArea, maxBlur, downsampleShift))
DESCRIBE(AccumulationBlurEffect, FIELDS(blurAmount, extraBlur))

// ---- Fast ones, each a pixel wider than the one before -----------------------------------------

/// By halves: a pixel of the small picture would miss most of those that it stands for.
static void Shrink(Ref<RenderTexture> from, Ref<RenderTexture> to, int halvings) {
  // With 3 halvings the picture goes through a half and a quarter before it reaches the eighth;
  // with 0 or 1 it is a single copy.
  if (halvings <= 1) return Graphics::Blit(from, to);
  const auto half =
      RenderTexture::GetTemporary(from->width() / 2, from->height() / 2, 0, from->format());
  Graphics::Blit(from, half);
  Shrink(half, to, halvings - 1);
  // Released after the recursion, which still reads from it.
  RenderTexture::ReleaseTemporary(half);
}

void FastBlurEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                            Material& material) {
  const int halvings = Mathf::Clamp(downsample, 0, 4), divisor = 1 << halvings;
  const Scratch soft(*source, divisor);
  Shrink(source, soft, halvings);
  // Each round reaches one pixel of the small picture farther, which is divisor pixels of the full
  // one. With downsample 1 and blurSize 3 the rounds use 3, then 5, before scaling.
  for (int i = 0; i < Mathf::Min(blurIterations, kMostBlurs); ++i)
    Blur(soft, material, static_cast<int>(blurKind),
         (blurSize + static_cast<float>(i * divisor)) * 3 / kUsualHeight);
  Graphics::Blit(soft, target);
}

void FastBloomEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                             Material& material) {
  enum { kBright = 2, kOver };
  const bool isLow = resolution == BloomResolution::Low;
  const int divisor = isLow ? 4 : 2, pixelSize = divisor * Fineness(*source);
  const Scratch glow(*source, pixelSize);
  material.SetVector("glow", {threshold, intensity, 0, 0});
  material.SetFloat("pixelSize", static_cast<float>(pixelSize));
  Graphics::Blit(source, glow, &material, kBright);
  // A pixel of the low resolution is twice as large, so blurSize is halved there. With blurSize 1
  // the first round comes to 0.5 * 3 * 4 = 6 in Low and 1 * 3 * 2 = 6 in High.
  for (int i = 0; i < Mathf::Min(blurIterations, kMostBlurs); ++i)
    Blur(glow, material, static_cast<int>(blurKind),
         (blurSize * (isLow ? 0.5f : 1) + static_cast<float>(i)) * 3 * static_cast<float>(divisor) /
             kUsualHeight);
  material.SetTexture("softTexture", glow);
  Graphics::Blit(source, target, &material, kOver);
}

// ---- Four looks --------------------------------------------------------------------------------

void TapBlurEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                           Material& material) {
  const Scratch first(*source, 4), second(*source, 4);
  Ref<RenderTexture> soft = first, next = second;
  FourTap(source, soft, material, 1);
  // Scales the distances with the picture's height: about 1 when it has kUsualHeight lines.
  const float pixel = static_cast<float>(soft->height()) * 4 / kUsualHeight;
  // The swap ends each round, so soft holds the latest result, even after no rounds at all. With
  // spread 0.6 the distances are 0.5, 1.1 and 1.7 times pixel.
  for (int i = 0; i < Mathf::Min(iterations, kMostBlurs); ++i, std::swap(soft, next))
    FourTap(soft, next, material, (0.5f + static_cast<float>(i) * spread) * pixel);
  Graphics::Blit(soft, target);
}

void TapBlurEffect::FourTap(Ref<RenderTexture> from, Ref<RenderTexture> to, Material& material,
                            float distance) {
  const std::array<Vector2, 4> corners{Vector2{-distance, -distance},
                                       {-distance, distance},
                                       {distance, distance},
                                       {distance, -distance}};
  Graphics::BlitMultiTap(from, to, &material, corners);
}

// ---- A small world -----------------------------------------------------------------------------

void TiltBlurEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                            Material& material) {
  constexpr int kOver = 6;
  // Passes go in pairs, band before disc: quality 1 with a disc is 1 * 2 + 1 = 3. The three levels
  // take 0 to 5, which is why kOver starts at 6.
  const int pass = Mathf::Clamp(qualityLevel, 0, 2) * 2 + (irisMode != 0);
  const int fineness = Fineness(*source);
  const float pixel = static_cast<float>(fineness) / static_cast<float>(source->height());
  material.SetVector("focus", {focusArea, Mathf::Max(maxBlur, 0.0f) * pixel, 0, 0});
  // At full size one pass does it all; otherwise a small picture is blurred first and then laid
  // over the sharp source.
  if (downsampleShift <= 0) return Graphics::Blit(source, target, &material, pass);
  const int halvings = Mathf::Min(downsampleShift, 4);
  const Scratch small(*source, fineness << halvings), soft(*source, fineness << halvings);
  Shrink(source, small, halvings);  // or a spark would show as the few places that are looked at
  Graphics::Blit(small, soft, &material, pass);
  material.SetTexture("softTexture", soft);
  Graphics::Blit(source, target, &material, kOver + (irisMode != 0));
}

// ---- Trails ------------------------------------------------------------------------------------

void AccumulationBlurEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                                    Material& material) {
  enum { kNew, kSoft };
  // A new texture starts as a copy of the source, so the first picture, or the first after a
  // change of size, has no trail.
  if (!accumulationTexture_ || accumulationTexture_->width() != source->width() ||
      accumulationTexture_->height() != source->height()) {
    Destroy(accumulationTexture_);
    accumulationTexture_ =
        new RenderTexture(source->width(), source->height(), 0, source->format());
    Graphics::Blit(source, accumulationTexture_);
  }
  // Softens the trail before the new picture goes in, which itself stays sharp for now. The share
  // is 1 at 30 frames a second and 0.5 at 60.
  if (extraBlur) {
    const Scratch small(*source, 4);
    Graphics::Blit(accumulationTexture_, small);
    material.SetFloat("share", Mathf::Min(Time::unscaledDeltaTime * 30, 1.0f));
    Graphics::Blit(small, accumulationTexture_, &material, kSoft);
  }
  blurAmount = Mathf::Clamp(blurAmount, 0.0f, 0.92f);
  // The power makes the trail fade alike at any frame rate. With 0.8 the new picture gets 0.2 at
  // 30 frames a second and about 0.106 at 60, where two frames leave 0.894 * 0.894 = 0.8 of the
  // old.
  material.SetFloat("share", 1 - std::pow(blurAmount, Time::unscaledDeltaTime * 30));
  Graphics::Blit(source, accumulationTexture_, &material, kNew);
  Graphics::Blit(accumulationTexture_, target);
}

void AccumulationBlurEffect::OnDisable() { Destroy(accumulationTexture_); }

}  // namespace halvorn

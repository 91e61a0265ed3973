#pragma once

#include "halvorn/lighting/film/ImageEffectBase.h"

namespace halvorn {

enum class BlurKind { Standard, Alternate };  ///< soft, or even like a box
enum class BloomResolution { Low, High };

/// Blurs the whole picture at a part of its size.
class FastBlurEffect : public ImageEffectBase {
 public:
  int downsample = 1;  ///< how often its size is halved
  float blurSize = 3;  ///< pixels
  int blurIterations = 2;
  BlurKind blurKind = BlurKind::Standard;

 protected:
  bool BlursAll() const override { return true; }
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;

  TYPE(FastBlurEffect, ImageEffectBase)
};

/// A plain glow around what is bright, at little cost.
class FastBloomEffect : public ImageEffectBase {
 public:
  float threshold = 0.25f;
  float intensity = 0.75f;
  float blurSize = 1;  ///< pixels
  BloomResolution resolution = BloomResolution::Low;
  int blurIterations = 1;
  BlurKind blurKind = BlurKind::Standard;

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;

  TYPE(FastBloomEffect, ImageEffectBase)
};

/// Blurs the whole picture by looking at four places, again and again, ever farther out.
class TapBlurEffect : public ImageEffectBase {
 public:
  int iterations = 3;
  float spread = 0.6f;  ///< pixels of a quarter of the picture

 protected:
  bool BlursAll() const override { return true; }
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;

 private:
  /// From each pixel's four diagonal neighbours, so far away.
  static void FourTap(Ref<RenderTexture> from, Ref<RenderTexture> to, Material& material,
                      float distance);

  TYPE(TapBlurEffect, ImageEffectBase)
};

/// Blurs all but a band across the picture, or a disc in its middle: a small world.
class TiltBlurEffect : public ImageEffectBase {
 public:
  int irisMode = 0;         ///< 0 for a band
  int qualityLevel = 1;     ///< 0 to 2
  float focusArea = 1;      ///< more leaves less of it sharp
  float maxBlur = 5;        ///< pixels
  int downsampleShift = 0;  ///< how often its size is halved

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;

  TYPE(TiltBlurEffect, ImageEffectBase)
};

/// Leaves a trail of the pictures before.
class AccumulationBlurEffect : public ImageEffectBase {
 public:
  float blurAmount = 0.8f;  ///< 0 to 0.92: how much of them stays, at 30 frames a second
  bool extraBlur = false;   ///< they get soft besides

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;
  void OnDisable() override;

 private:
  Ref<RenderTexture> accumulationTexture_;

  TYPE(AccumulationBlurEffect, ImageEffectBase)
};

}  // namespace halvorn

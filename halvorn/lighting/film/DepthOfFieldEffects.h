#pragma once

#include "halvorn/lighting/film/ImageEffectBase.h"

namespace engine {
class ComputeBuffer;
}

namespace halvorn {

enum class DepthBlurMode { Disc, Spots };

/// What lenses do with distances: a place is sharp, and the farther from it, the softer it gets.
class LensEffect : public ImageEffectBase {
 protected:
  /// How soon it gets soft on both sides of the focus, and what stays sharp; in shares of distance.
  struct Lens {
    float focus, zone, nearSlope, farSlope;
  };

  int Needs() const override { return DepthTextureMode::Depth; }
  float FocusOn(Ref<Transform> target, float distance) const;
  static void SetLens(Material& material, const Lens& lens, float blurSize);
  /// Lets what is near be soft beyond its own edge, so far; 0 for not at all. Needs a small
  /// picture.
  static void SpreadNear(Ref<RenderTexture> source, Ref<RenderTexture> near, Material& material,
                         float reach);
  /// What one of its lights counts, as a larger picture has more of them: 1 for such a part of a
  /// picture of the usual height.
  static float LightOfEach(const RenderTexture& picture, int divisor);

  TYPE(LensEffect, ImageEffectBase)
};

/// Blurs what isn't in focus. Bright points become discs, or spots of any shape.
class BokehDepthOfFieldEffect : public LensEffect {
 public:
  bool showFocus = false;      ///< how blurred each place is, instead of the picture
  float focusDistance = 10;    ///< metres, unless there is a target
  float focusZone = 0.05f;     ///< 0 to 2: how much around it stays sharp, as a share of it
  float aperture = 0.5f;       ///< 0 to 1: how quickly it blurs beyond; at 1 all at once
  Ref<Transform> focusTarget;  ///< may be none
  float maxBlurSize = 2;       ///< in 200ths of the picture's height
  bool fullResolution = false;
  DepthBlurMode blurMode = DepthBlurMode::Disc;
  int sampleQuality = 2;  ///< 0 to 2
  bool blurForeground = false;
  float foregroundSpread = 1;  ///< how far that runs over what is behind

  // Spots.
  Ref<Texture2D> bokehTexture;  ///< their shape; none for a disc
  float bokehParamX = 1.2f;     ///< how much a point outshines what is around it; 1 is twice
  float bokehParamY = 2.5f;     ///< size, in those of the blur
  float bokehParamZ = 0.5f;     ///< 0.005 to 4: least brightness
  float bokehFactor = 0.0875f;  ///< how bright they are

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;
  void OnDisable() override;

 private:
  /// Takes bright points out of a picture. Gives them back as spots.
  void TakePoints(Ref<RenderTexture> half, Material& material);
  void DrawSpots(Ref<RenderTexture> half, Material& material);

  Ref<ComputeBuffer> pointBuffer_, argsBuffer_;

  TYPE(BokehDepthOfFieldEffect, LensEffect)
};

/// The same with a softer, six-sided blur; spots are a sprite for each bright pixel of a small
/// picture.
class QuadBokehDepthOfFieldEffect : public LensEffect {
 public:
  int passQuality = 1;            ///< above 1 the foreground is blurred, too
  int sizeMode = 4;               ///< 0 to 4: blurs at ever smaller sizes
  bool simpleMode = true;         ///< falloffs by falloffScale
  float focusDistance = 1;        ///< metres, in the simple mode
  float falloffScale = 0.5f;      ///< from 0.1: the way from sharp to soft, as a share of the focus
  float manualFocusDistance = 0;  ///< metres, in the other mode, with these falloffs
  float nearFalloff = 1, farFalloff = 1;  ///< the larger, the sooner it is soft
  Ref<Transform> focusTarget;             ///< may be none
  float focusZone = 0;                    ///< metres that stay sharp
  int blurIterations = 2;
  float maxSpread = 1.75f;           ///< in 512ths of the picture
  float foregroundWidening = 1.15f;  ///< how much sooner the foreground gets soft
  bool showFocus = false;

  bool useBokeh = false;
  int bokehTargets = 1;         ///< 1 leaves sprites out, 2 and 3 draw them behind what is sharp
  Ref<Texture2D> bokehTexture;  ///< the sprite; none for a disc
  float bokehSize = 2.4f, bokehStrength = 0.15f;
  float bokehContrastLimit = 0.1f;     ///< how much brighter than around it a pixel must be
  float bokehBrightnessLimit = 0.55f;  ///< and how bright
  int bokehDivider = 1;                ///< how much smaller the picture of the sprites is

 protected:
  Ref<Shader> FindShader() const override;
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;
  void OnDisable() override;

 private:
  void HexagonBlur(Ref<RenderTexture> picture, Material& material) const;
  void AddSprites(Ref<RenderTexture> picture, int divisor, Material& material) const;

  TYPE(QuadBokehDepthOfFieldEffect, LensEffect)
};

}  // namespace halvorn

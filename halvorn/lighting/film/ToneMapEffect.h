#pragma once

#include <array>

#include "engine/base/Curve.h"
#include "halvorn/lighting/film/ImageEffectBase.h"

namespace halvorn {

/// Brings any amount of light into what a screen can show, for cameras without the film.
class ToneMapEffect : public ImageEffectBase {
 public:
  /// 0 bends evenly, 1 follows responseCurve, 2 and 3 keep dark tones deep, 4 is a photograph;
  /// 5 and 6 suit themselves to how bright the picture is, 6 also to its brightest place.
  int mapType = 3;
  int adaptiveSize = 256;        ///< pixels of the square that the picture is measured in
  AnimationCurve responseCurve;  ///< from light to what is shown
  float exposure = 1.5f;
  float middleGrey = 0.4f;  ///< what the mean becomes, of 5 and 6
  float whitePoint = 2;     ///< becomes white, of 5
  float adaptRate = 1.5f;   ///< per second

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;
  void OnDisable() override;

 private:
  /// Gives 1 / the light at which the curve ends.
  float BakeCurve();
  void Measure(Ref<RenderTexture> source, Material& material);

  int toldType_ = 0;  ///< a wrong one that the log knows of
  Ref<Texture2D> curveTexture_;
  Ref<RenderTexture> luminanceTexture_;  ///< a single pixel: what the eye is used to

  TYPE(ToneMapEffect, ImageEffectBase)
};

/// Eyes that get used to the light: dazzled after the dark, and blind after the sun.
class ExposureAdaptationEffect : public ImageEffectBase {
 public:
  float adaptationRate = 0.02f;  ///< 0 to 1: of the way, in a thirtieth of a second
  float adaptationLow = 0.2f, adaptationHigh = 0.6f;  ///< brightnesses that they get used to

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;
  void OnDisable() override;

 private:
  std::array<Ref<RenderTexture>, 2> adaptTargets_;  ///< a pixel each, written in turn
  std::size_t currentTarget_ = 0;

  TYPE(ExposureAdaptationEffect, ImageEffectBase)
};

}  // namespace halvorn

#pragma once

#include "halvorn/lighting/film/ImageEffectBase.h"

namespace halvorn {

/// A poor lens: corners are darker and softer, and colours part towards the edges.
class VignetteAberrationEffect : public ImageEffectBase, public OnFinishedPicture {
 public:
  int aberrationMode = 0;  ///< 1 lets colours run, too, where they change
  float vignetteStrength = 0.036f;
  float chromaticShift = 0.2f;
  float axialShift = 0.5f;  ///< everywhere alike, in mode 1
  float edgeBlur = 0;       ///< 0 to 1
  float blurSpread = 0.75f;
  float luminanceBias = 0.25f;  ///< how much two places must differ for that
  float blurDistance = 2.5f;    ///< pixels that they run

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;

 private:
  void DarkenEdges(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material);

  TYPE(VignetteAberrationEffect, ImageEffectBase)
};

}  // namespace halvorn

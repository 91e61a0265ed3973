#pragma once

#include "halvorn/lighting/film/ImageEffectBase.h"

namespace halvorn {

/// Draws what differs from around it apart from that: small things stand out.
class LocalContrastEffect : public ImageEffectBase {
 public:
  float intensity = 0.5f;
  float threshold = 0;   ///< differences below it stay as they are
  float blurSpread = 1;  ///< pixels of a quarter of the picture

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;

  TYPE(LocalContrastEffect, ImageEffectBase)
};

/// Darkens what lies behind the edges of things, so that these stand before it like cut-outs.
class DepthContourEffect : public ImageEffectBase {
 public:
  float intensity = 0.5f;
  int softness = 1;      ///< how often the shade is blurred
  float blurSpread = 1;  ///< in 512ths of the picture

  int Needs() const override { return DepthTextureMode::Depth; }

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;

  TYPE(DepthContourEffect, ImageEffectBase)
};

}  // namespace halvorn

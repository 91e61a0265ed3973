#pragma once

#include "halvorn/lighting/film/ImageEffectBase.h"

namespace halvorn {

/// Passes the picture through any shader.
class PlainShaderEffect : public SingleShaderEffectBase {
  TYPE(PlainShaderEffect, SingleShaderEffectBase)
};

/// Blends a texture over the picture.
class OverlayTextureEffect : public ImageEffectBase, public OnFinishedPicture {
 public:
  int blendPass = 3;            ///< 0 adds, 1 screens, 2 multiplies, 3 overlays, 4 covers
  float overlayStrength = 1;    ///< 0 to 1
  Ref<Texture> overlayTexture;  ///< none leaves the picture as it is

  bool ValidateResources() override {
    return overlayTexture && ImageEffectBase::ValidateResources();
  }

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;

  TYPE(OverlayTextureEffect, ImageEffectBase)
};

/// Covers the picture with a texture, by its `amount`.
class TextureAmountEffect : public SingleShaderEffectBase, public OnFinishedPicture {
 public:
  TextureAmountEffect() { amount = 0; }

  Ref<Texture> amountTexture;  ///< none leaves the picture as it is

  bool ValidateResources() override {
    return amountTexture && SingleShaderEffectBase::ValidateResources();
  }

 protected:
  void SetValues(Material& material, const RenderTexture& source) override;

  TYPE(TextureAmountEffect, SingleShaderEffectBase)
};

/// Gives each brightness a colour of its own, from a ramp of them.
class ColourRampEffect : public SingleShaderEffectBase, public OnFinishedPicture {
 public:
  /// From black on the left to white on the right; none leaves the picture as it is.
  Ref<Texture> rampTexture;

  bool ValidateResources() override {
    return rampTexture && SingleShaderEffectBase::ValidateResources();
  }

 protected:
  void SetValues(Material& material, const RenderTexture& source) override;

  TYPE(ColourRampEffect, SingleShaderEffectBase)
};

}  // namespace halvorn

#pragma once

#include "halvorn/lighting/film/ImageEffectBase.h"

namespace halvorn {

/// Twists the picture around a place, most in its middle.
class SwirlEffect : public SingleShaderEffectBase {
 public:
  Vector2 distortionRadius{0.3f, 0.3f};  ///< in shares of the picture
  float distortionAngle = 50;            ///< degrees
  Vector2 distortionCentre{0.5f, 0.5f};

 protected:
  bool Bends() const override { return true; }
  void SetValues(Material& material, const RenderTexture& source) override;

  TYPE(SwirlEffect, SingleShaderEffectBase)
};

/// The same on a larger part of the picture.
class WhirlEffect : public SwirlEffect {
 public:
  WhirlEffect() { distortionRadius = {0.4f, 0.4f}; }

  TYPE(WhirlEffect, SwirlEffect)
};

/// Bends the picture as a lens does that sees far to the sides.
class FisheyeEffect : public SingleShaderEffectBase {
 public:
  float strengthX = 0.05f, strengthY = 0.05f;

 protected:
  bool Bends() const override { return true; }
  void SetValues(Material& material, const RenderTexture& source) override;

  TYPE(FisheyeEffect, SingleShaderEffectBase)
};

/// Air that shimmers over something hot.
class EffectPackTwoValueEffect : public SingleShaderEffectBase {
 public:
  float firstValue = 0.5f;   ///< 0 to 1: how much it bends
  float secondValue = 0.2f;  ///< 0 to 1: how fast it rises

 protected:
  bool Bends() const override { return true; }
  void SetValues(Material& material, const RenderTexture& source) override;

  TYPE(EffectPackTwoValueEffect, SingleShaderEffectBase)
};

}  // namespace halvorn

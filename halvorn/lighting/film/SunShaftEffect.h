#pragma once

#include <optional>

#include "halvorn/lighting/film/ImageEffectBase.h"

namespace halvorn {

/// Shafts of light that come from the sun, or from anything else bright, past what stands before
/// it.
class SunShaftEffect : public ImageEffectBase {
 public:
  int resolutionLevel = 1;      ///< 0 at a quarter of the picture's size, 1 at a half, 2 whole
  int blendMode = 0;            ///< 0 never gets brighter than white, 1 adds
  Ref<Transform> sunTransform;  ///< none for the middle of the picture
  int radialBlurPasses = 2;     ///< 1 to 4
  Color shaftColour = Color::White;
  Color brightnessThreshold{0.87f, 0.74f, 0.65f};  ///< what is brighter shines
  float blurRadius = 2.5f;
  float shaftStrength = 1.15f;
  float maxRadius = 0.75f;  ///< how far they reach, as a share of the picture
  bool useDepth = true;     ///< only what is far away shines

  int Needs() const override { return useDepth ? DepthTextureMode::Depth : 0; }

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;

 private:
  std::optional<Vector3> sunPlace_;  ///< also of a sun that is gone, while its shafts fade
  Ref<Material> clearMaterial_;

  TYPE(SunShaftEffect, ImageEffectBase)
};

}  // namespace halvorn

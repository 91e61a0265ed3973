#pragma once

#include "halvorn/lighting/film/ImageEffectBase.h"

namespace halvorn {

/// Darkens creases and where things touch, by distances alone. The film does so for the player's
/// eye; this is for cameras without it.
class DepthObscuranceEffect : public ImageEffectBase {
 public:
  float strength = 0.5f;
  float radius = 0.2f;  ///< metres
  int blurPasses = 1;
  float blurSpacing = 1.25f;  ///< pixels
  int downsampleShift = 0;    ///< how often its size is halved

  int Needs() const override { return DepthTextureMode::Depth; }

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;

  TYPE(DepthObscuranceEffect, ImageEffectBase)
};

/// The same by the normals of what stands there: sharper, and one more drawing of the world.
class DepthNormalsOcclusionEffect : public ImageEffectBase {
 public:
  float radius = 0.4f;             ///< 0.05 to 1, metres
  int sampleQuality = 1;           ///< 0 to 2
  float occlusionStrength = 1.5f;  ///< 0.5 to 4
  int blurSize = 2;                ///< 0 to 4, pixels
  int downsampleFactor = 2;        ///< 1 to 6
  float attenuation = 1;           ///< 0.2 to 2: more leaves only what is close
  float minDepth = 0.01f;          ///< metres that things must stand out

  int Needs() const override { return DepthTextureMode::DepthNormals; }

 protected:
  Ref<Shader> FindShader() const override;
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;

  TYPE(DepthNormalsOcclusionEffect, ImageEffectBase)
};

}  // namespace halvorn

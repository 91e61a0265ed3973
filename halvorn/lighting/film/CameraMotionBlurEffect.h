#pragma once

#include "halvorn/lighting/film/ImageEffectBase.h"

namespace halvorn {

enum class MotionBlurMode {
  CameraMotion,            ///< only by how the camera itself turned and went
  VelocityBlur,            ///< each pixel along its own way
  Reconstruction,          ///< also over the edges of what moves
  ReconstructionCompute,   ///< the same with more looks
  ReconstructionAlternate  ///< the same, ever so evenly
};

/// Blurs the picture along the way that it has gone since the last frame.
class CameraMotionBlurEffect : public ImageEffectBase {
 public:
  static constexpr float MaxRadius = 10;

  MotionBlurMode mode = MotionBlurMode::Reconstruction;
  bool preview = false;                 ///< as if the camera moved by previewScale
  Vector3 previewScale = Vector3::One;  ///< metres in three frames
  float movementScale = 0;              ///< of what it went, for CameraMotion
  float rotationScale = 1;              ///< of what it turned, for CameraMotion
  float maxVelocity = 8;                ///< pixels, 2 to MaxRadius; more for VelocityBlur
  float minVelocity = 0.1f;             ///< pixels: less isn't blurred
  float velocityScale = 0.375f;         ///< sixtieths of a second that the shutter is open
  float softZDistance = 0.005f;  ///< how far apart things count as one, in shares of their distance
  int velocityDownsample = 1;    ///< ways are worked out for one of so many pixels
  LayerMask excludedLayers = 0;  ///< what stays sharp
  float jitter = 0.05f;          ///< 0 to 1: noise instead of steps
  bool showVelocity = false;
  float showVelocityScale = 1;

  int Needs() const override { return DepthTextureMode::Depth; }

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;
  void OnDisable() override;

 private:
  struct Pose {
    Matrix4x4 viewProjection;
    Vector3 position, forward, up;
  };
  Pose Now() const;
  /// How the camera moved, in pixels: up, across, around the middle, and ahead.
  Vector4 CameraMotion(const Pose& now, float width) const;
  void KeepExcludedSharp(Ref<RenderTexture> velocity);

  Pose before_;
  int frame_ = -2;  ///< of that pose
  Ref<Camera> excludeCamera_;

  TYPE(CameraMotionBlurEffect, ImageEffectBase)
};

}  // namespace halvorn

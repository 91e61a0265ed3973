#pragma once

#include "halvorn/lighting/film/ImageEffectBase.h"

namespace halvorn {

/// A texture that stands in the world, straight before the camera: what is nearer covers it. Small,
/// in a corner, it shows it as it is.
class ImageEffectDrawing : public ImageEffectBase {
 public:
  Ref<Texture2D> texture;
  float distance = 30;   ///< metres
  float cornerSize = 0;  ///< share of the picture that the small one takes; 0 for none

  int Needs() const override { return DepthTextureMode::Depth; }

  /// Fills the camera's view at a distance, with all passes of a material.
  static void DrawCameraPlane(float distance, Ref<Texture> source, Ref<RenderTexture> destination,
                              Material& material, const Camera& camera);
  /// Fills a part of the picture; 0 to 1 from the bottom left.
  static void DrawRect(float x1, float x2, float y1, float y2, Ref<Texture> source,
                       Ref<RenderTexture> destination, Material& material);

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;

  TYPE(ImageEffectDrawing, ImageEffectBase)
};

}  // namespace halvorn

#pragma once

#include "halvorn/lighting/film/ImageEffectBase.h"

namespace halvorn {

/// Fog in the colours of the place's air: more with distance, and a lake of it below some height.
class GlobalFogEffect : public ImageEffectBase {
 public:
  bool distanceFog = true;
  bool farPixelFlag = true;  ///< also where there is nothing to see
  bool fogModeFlag = false;  ///< by the real distance, not by that along the view
  bool heightFog = true;
  float fogHeight = 1;      ///< metres, where the lake ends
  Ref<Transform> surface;   ///< the same by a place; may be none
  float heightDensity = 2;  ///< in hundredths, per metre of way and of depth
  float startDistance = 0;  ///< metres

  int Needs() const override { return DepthTextureMode::Depth; }

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;

  TYPE(GlobalFogEffect, ImageEffectBase)
};

}  // namespace halvorn

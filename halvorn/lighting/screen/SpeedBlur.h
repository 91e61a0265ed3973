#pragma once

#include "engine/graphics/picture/PostProcess.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Fast movement: the edges of the picture are drawn outwards, and bright lines fly past there.
class SpeedBlur : public PostProcessEffectSettings {
 public:
  FloatParameter intensity = 0.f;     ///< 0 to 1
  FloatParameter clearRadius = 0.3f;  ///< of the picture's height; stays sharp
  FloatParameter reach = 0.12f;       ///< of the picture's height; how far the edge is drawn
  FloatParameter lines = 0.5f;        ///< 0 to 1; how bright they are
  ColorParameter color = Color(1, 0.953f, 0.816f);

  bool IsEnabledAndSupported() const override { return intensity > 0.001f; }

  TYPE(SpeedBlur, PostProcessEffectSettings)
};

}  // namespace halvorn

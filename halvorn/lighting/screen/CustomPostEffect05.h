#pragma once

#include "engine/graphics/picture/PostProcess.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// The edges of the picture glow and close in with each heartbeat.
class CustomPostEffect05 : public PostProcessEffectSettings {
 public:
  FloatParameter amount = 1.f;       ///< 0 to 1
  FloatParameter closing = 0.0021f;  ///< 0 to 1; how far the edge comes in
  FloatParameter ember = 0.0021f;    ///< 0 to 1; how strongly it glows
  FloatParameter parting = 0.0021f;  ///< of the picture's size; how far colours part at the edge
  FloatParameter beatTime = 0.9f;    ///< seconds
  FloatParameter beat = 1.f;         ///< 0 to 1; how much of it comes and goes

  TYPE(CustomPostEffect05, PostProcessEffectSettings)
};

}  // namespace halvorn

#pragma once

#include "engine/graphics/picture/PostProcess.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// The world as somebody draws it with a pen: outlines that tremble, and hatching in the shade.
class CustomScreenEffectSettings : public PostProcessEffectSettings {
 public:
  IntParameter mode = 0;                     ///< 0 over the picture, 1 on plain paper
  ColorParameter tintColour = Color::Black;  ///< of the pen
  FloatParameter strength = 1.f;             ///< 0 to 1, of all of it
  BoolParameter inverted = false;            ///< light lines on dark paper

  // Hatching.
  FloatParameter hatching = 1.f;      ///< 0 to 1
  FloatParameter darkTone = 0.3f;     ///< below it lines are broad
  FloatParameter brightTone = 0.7f;   ///< above it there are none
  BoolParameter keepsColours = true;  ///< of the picture below
  FloatParameter washed = 0.15f;      ///< 0 to 1: how pale those get
  FloatParameter lineShare = 0.6f;    ///< 0 to 1: of a line and its gap
  IntParameter style = 0;             ///< 1 also hatches across

  // Outlines.
  FloatParameter byDistance = 1.f, byBends = 1.f, byColour = 1.f;  ///< how easily they appear
  FloatParameter least = 0.1f;                                     ///< what must differ
  FloatParameter wobble = 0.5f;        ///< 0 to 1: how much the hand trembles
  FloatParameter wobbleSize = 0.005f;  ///< shares of the picture
  IntParameter depthSource = 0;        ///< 0 draws bends, too, 1 only where things end
  FloatParameter lineWidth = 1.f;      ///< pixels

  // With distance.
  BoolParameter fades = true;
  FloatParameter fadeStart = 5.f, fadeEnd = 10.f;  ///< metres
  FloatParameter fadeRest = 0.3f;                  ///< 0 to 1: what stays of it beyond
  BoolParameter isAlive = true;                    ///< drawn anew some times a second

  bool IsEnabledAndSupported() const override { return strength > 0.001f; }

  TYPE(CustomScreenEffectSettings, PostProcessEffectSettings)
};

}  // namespace halvorn

#pragma once

#include <vector>

#include "engine/ui/Graphic.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Small things that are done with colours. Nothing is limited to 0 to 1.
struct ColorUtil {
  static constexpr Color WhiteWithAlpha(float alpha) { return {1, 1, 1, alpha}; }
  static constexpr Color WithAlpha(Color color, float alpha) { return color.WithAlpha(alpha); }
  static constexpr Color Grey(float level) { return {level, level, level}; }
  /// The second colour, as opaque as the first.
  static constexpr Color WithAlphaOf(Color opacity, Color color) {
    return color.WithAlpha(opacity.a);
  }
  static constexpr Color Orange() { return {1, 0.55f, 0}; }
  /// For shadows and outlines of labels and pictures.
  static void SetColorOnAll(Color color, const std::vector<Ref<Shadow>>& effects) {
    for (Shadow& effect : Alive(effects)) effect.effectColor = color;
  }
};

}  // namespace halvorn

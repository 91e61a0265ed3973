#pragma once

#include <initializer_list>
#include <vector>

#include "engine/base/Color.h"

namespace engine {

/// A value over time: smooth between its keys, level before the first and after the last.
struct AnimationCurve {
  struct Key {
    float time = 0;
    float value = 0;
    float inTangent = 0;  ///< slope on arrival, in value per time
    float outTangent = 0;
  };
  std::vector<Key> keys;  ///< by time

  AnimationCurve() = default;
  AnimationCurve(std::initializer_list<Key> keys);

  static AnimationCurve Constant(float value) { return {{0, value}}; }
  static AnimationCurve Linear(float startTime, float startValue, float endTime, float endValue);
  static AnimationCurve EaseInOut(float startTime, float startValue, float endTime,
                                  float endValue) {
    return {{startTime, startValue}, {endTime, endValue}};
  }

  float Evaluate(float time) const;  ///< 0 without keys
  void AddKey(Key key);
  float EndTime() const { return keys.empty() ? 0 : keys.back().time; }
};

/// Colours over 0 to 1. Opacity has keys of its own; a colour key's is not looked at.
struct Gradient {
  struct ColorKey {
    Color color = Color::White;
    float time = 0;
  };
  struct AlphaKey {
    float alpha = 1;
    float time = 0;
  };
  std::vector<ColorKey> colorKeys;  ///< by time
  std::vector<AlphaKey> alphaKeys;

  Gradient() = default;  ///< white
  /// Puts the keys in order.
  Gradient(std::vector<ColorKey> colors, std::vector<AlphaKey> alphas);

  Color Evaluate(float time) const;
};

}  // namespace engine

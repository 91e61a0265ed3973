#pragma once

#include "engine/base/Mathf.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// From a smallest to a largest value, as designers write it.
struct FloatRange {
  float min = 0;
  float max = 0;

  constexpr bool Contains(float x) const { return min <= x && x <= max; }
  constexpr float Clamp(float x) const { return Mathf::Clamp(x, min, max); }
  constexpr float Lerp(float t) const { return Mathf::LerpUnclamped(min, max, t); }
  constexpr float InverseLerp(float x) const {
    return x <= min ? 0 : x >= max ? 1 : (x - min) / (max - min);
  }

  float Random() const;  ///< one draw, both ends included
  /// One draw from min to max + 1, cut down to a whole number.
  int RandomInt() const;
};

using TuningFloatRange = FloatRange;

struct TuningIntRange {
  int min = 0;
  int max = 0;

  int Random() const;  ///< one draw; `max` is excluded
};

}  // namespace halvorn

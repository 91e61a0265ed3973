#pragma once

#include "engine/base/Quaternion.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Keeps numbers in order before they move something.
struct VectorMath {
  // What is no number is taken from `fallback`, component by component. Infinity stays.
  static constexpr float ReplaceNaN(float value, float fallback) {
    return value != value ? fallback : value;
  }
  static constexpr Vector2 ReplaceNaN2(Vector2 v, Vector2 fallback) {
    return {ReplaceNaN(v.x, fallback.x), ReplaceNaN(v.y, fallback.y)};
  }
  static constexpr Vector3 ReplaceNaN3(Vector3 v, Vector3 fallback) {
    return {ReplaceNaN(v.x, fallback.x), ReplaceNaN(v.y, fallback.y), ReplaceNaN(v.z, fallback.z)};
  }
  template <class V>  // Vector4 or Quaternion
  static constexpr V ReplaceNaN4(V v, V fallback) {
    return {ReplaceNaN(v.x, fallback.x), ReplaceNaN(v.y, fallback.y), ReplaceNaN(v.z, fallback.z),
            ReplaceNaN(v.w, fallback.w)};
  }

  /// Zero for anything smaller than the threshold; the rest isn't scaled.
  static constexpr float DeadZone(float value, float threshold) {
    return Mathf::Abs(value) < threshold ? 0 : value;
  }
  static constexpr Vector3 DeadZone3(Vector3 v, float threshold) {
    return {DeadZone(v.x, threshold), DeadZone(v.y, threshold), DeadZone(v.z, threshold)};
  }

  /// RoundTo(1.234, 100) is 1.23. Halves go to even.
  static float RoundTo(float value, float steps) { return Mathf::Round(value * steps) / steps; }
  /// Over game time; the frequency is in radians per second.
  static float CosWave(float frequency, float amplitude, float phase) {
    return std::cos((Time::time + phase) * frequency) * amplitude;
  }
  static constexpr bool IsOdd(int number) { return number % 2 != 0; }
};

}  // namespace halvorn

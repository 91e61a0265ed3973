#pragma once

#include <vector>

#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace halvorn {

struct MathHelpers {
  /// `angle` brought to (-180, 180] and then clamped; `min` wins over `max`. With `wrapBounds` the
  /// two bounds are brought there first.
  static float ClampAngle(float angle, float min, float max, bool wrapBounds = false);
  static float Wrap360(float angle);  ///< to 0 up to 360; a full turn stays 360
  static constexpr float Clamp(float value, float min, float max) {
    return Mathf::Clamp(value, min, max);
  }

  /// To the nearest multiple of `step`; halves go to even multiples. A step of 0 rounds nothing.
  static float RoundToStep(float value, float step) {
    return step == 0 ? value : Mathf::Round(value / step) * step;
  }
  static float CeilToStep(float value, float step) {
    return step == 0 ? value : std::ceil(value / step) * step;
  }

  static constexpr Vector3 UniformVector(float value) { return {value, value, value}; }
  /// With component 0, 1 or 2 replaced; throws for any other.
  static Vector3 WithComponent(Vector3 vector, float value, int axis);
  static constexpr bool AnyNegative(Vector3 v) { return v.x < 0 || v.y < 0 || v.z < 0; }
  static constexpr float SumComponents(Vector3 v) { return v.x + v.y + v.z; }
  static float SumArray(const std::vector<float>& numbers);

  static Vector3 RandomVector01();      ///< three draws: x, y, z, each 0 to 1
  static float RandomMinusOneOrZero();  ///< one draw
};

}  // namespace halvorn

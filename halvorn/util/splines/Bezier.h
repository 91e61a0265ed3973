#pragma once

#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Curves between two points that one or two more points pull at, from t = 0 to t = 1.
struct Bezier {
  static constexpr Vector3 GetQuadraticPoint(Vector3 p0, Vector3 p1, Vector3 p2, float t) {
    t = Mathf::Clamp01(t);
    const float s = 1 - t;
    return t * t * p2 + (2 * s * t * p1 + s * s * p0);
  }
  /// How far the point moves with t; goes on beyond 0 and 1.
  static constexpr Vector3 GetQuadraticDerivative(Vector3 p0, Vector3 p1, Vector3 p2, float t) {
    return 2 * t * (p2 - p1) + 2 * (1 - t) * (p1 - p0);
  }

  static constexpr Vector3 GetCubicPoint(Vector3 p0, Vector3 p1, Vector3 p2, Vector3 p3, float t) {
    t = Mathf::Clamp01(t);
    const float s = 1 - t;
    return t * t * t * p3 + (3 * s * t * t * p2 + (3 * s * s * t * p1 + s * s * s * p0));
  }
  static constexpr Vector3 GetCubicDerivative(Vector3 p0, Vector3 p1, Vector3 p2, Vector3 p3,
                                              float t) {
    t = Mathf::Clamp01(t);
    const float s = 1 - t;
    return 3 * t * t * (p3 - p2) + (6 * s * t * (p2 - p1) + 3 * s * s * (p1 - p0));
  }
};

}  // namespace halvorn

#pragma once

#include "halvorn/Engine.h"

namespace halvorn {

/// A value that several solvers share: what one writes is what the next one reads.
template <class T>
struct BoxedValue {
  T value{};
};

/// Where two circles in a plane meet: the joint of a limb whose two bones are their radii.
struct CircleIntersection {
  // Of the last call that found any; to be read at once.
  static inline float solution1X, solution2X, solution1Y, solution2Y;

  static bool Solve(float x1, float y1, float r1, float x2, float y2, float r2);
  /// The first one lies at the origin, the second at `d` along x.
  static bool SolveOnAxis(float r1, float d, float r2);
};

}  // namespace halvorn

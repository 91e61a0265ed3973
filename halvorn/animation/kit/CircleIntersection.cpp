/*
 * The meeting points are found with both centres on the x axis, then turned and moved to where the
 * circles really lie.
 */
#include "halvorn/animation/kit/CircleIntersection.h"

#include <cmath>

namespace halvorn {

bool CircleIntersection::Solve(float x1, float y1, float r1, float x2, float y2, float r2) {
  const float dx = x2 - x1, dy = y2 - y1;
  const float d = std::hypot(dx, dy);
  if (!SolveOnAxis(r1, d, r2)) return false;
  // Both are read before the shared results are overwritten below. Dividing by `d` makes up for
  // `dx` and `dy` not being of length 1; it can't be 0 here.
  const float along = solution1X / d, across = solution1Y / d;
  solution1X = x1 + dx * along - dy * across;
  solution2X = x1 + dx * along + dy * across;
  solution1Y = y1 + dy * along + dx * across;
  solution2Y = y1 + dy * along - dx * across;
  return true;
}

bool CircleIntersection::SolveOnAxis(float r1, float d, float r2) {
  const bool meet = d > 0 && d <= r1 + r2 && d >= std::abs(r1 - r2);  // false for what is no number
  if (!meet) return false;
  // Radii 3 and 4 at distance 5 give (9 - 16 + 25) / 10 = 1.8 along and 2.4 across.
  const float along = (r1 * r1 - r2 * r2 + d * d) / (2 * d);
  solution1X = solution2X = along;
  solution1Y = std::sqrt(std::fmax(0.f, r1 * r1 - along * along));  // they may just touch
  solution2Y = -solution1Y;
  return true;
}

}  // namespace halvorn

/*
 * Stateless helpers for angles, vectors and random numbers; ClampAngle rests on Wrap360, and the
 * random ones draw from the engine's shared Random.
 */
#include "halvorn/util/maths/MathHelpers.h"

#include <numeric>
#include <stdexcept>

#include "engine/base/Random.h"

namespace halvorn {

float MathHelpers::Wrap360(float angle) {
  if (angle >= 0 && angle <= 360) return angle;
  const float rest = std::fmod(angle, 360.0f);
  // fmod keeps the sign of the angle, so -90 leaves -90 and becomes 270. A positive full turn
  // leaves 0 and is lifted to 360, as 720 is.
  return rest < 0 || (rest == 0 && angle > 0) ? rest + 360 : rest;
}

float MathHelpers::ClampAngle(float angle, float min, float max, bool wrapBounds) {
  auto wrap180 = [](float a) {
    a = Wrap360(a);
    return a > 180 ? a - 360 : a;
  };
  // Calls itself once, now without `wrapBounds`. Bounds of 350 and 20 become -10 and 20; an angle
  // of 300 becomes -60 and ends at -10.
  if (wrapBounds) return ClampAngle(angle, wrap180(min), wrap180(max));
  return Clamp(wrap180(angle), min, max);
}

Vector3 MathHelpers::WithComponent(Vector3 vector, float value, int axis) {
  switch (axis) {
    case 0:
      return {value, vector.y, vector.z};
    case 1:
      return {vector.x, value, vector.z};
    case 2:
      return {vector.x, vector.y, value};
    default:
      throw std::out_of_range("A vector has the components 0, 1 and 2");
  }
}

float MathHelpers::SumArray(const std::vector<float>& numbers) {
  return std::accumulate(numbers.begin(), numbers.end(), 0.0f);
}

Vector3 MathHelpers::RandomVector01() {
  const float x = Random::value();
  const float y = Random::value();
  return {x, y, Random::value()};
}

float MathHelpers::RandomMinusOneOrZero() { return static_cast<float>(Random::Range(-1, 1)); }

}  // namespace halvorn

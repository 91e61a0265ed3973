#pragma once

#include <cmath>
#include <stdexcept>
#include <type_traits>

#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A function of numbers that also takes vectors, component by component. Vectors of one size and
/// numbers mix: a number then counts for every component.
template <class Function>
struct ComponentWise {
  Function function;

  template <class... Arguments>
  constexpr auto operator()(Arguments... arguments) const {
    constexpr int size = Mathf::Max(1, Size<Arguments>()...);
    if constexpr (size == 1) {
      return function(static_cast<std::common_type_t<Arguments...>>(arguments)...);
    } else if constexpr (size == 2) {
      return Vector2(At<0>(arguments...), At<1>(arguments...));
    } else if constexpr (size == 3) {
      return Vector3(At<0>(arguments...), At<1>(arguments...), At<2>(arguments...));
    } else {
      return Vector4(At<0>(arguments...), At<1>(arguments...), At<2>(arguments...),
                     At<3>(arguments...));
    }
  }

 private:
  template <class T>
  static constexpr int Size() {
    return std::is_arithmetic_v<T> ? 1 : static_cast<int>(sizeof(T) / sizeof(float));
  }
  template <int i, class... Arguments>
  constexpr float At(const Arguments&... arguments) const {
    return function(Component<i>(arguments)...);
  }
  template <int i, class T>
  static constexpr float Component(const T& value) {
    if constexpr (std::is_arithmetic_v<T>) {
      return static_cast<float>(value);
    } else if constexpr (i == 0) {
      return value.x;
    } else if constexpr (i == 1) {
      return value.y;
    } else if constexpr (i == 2) {
      return value.z;
    } else {
      return value.w;
    }
  }
};
template <class Function>
ComponentWise(Function) -> ComponentWise<Function>;

/// Arithmetic as in shaders: everything named with a ComponentWise takes numbers and vectors.
/// Angles are in radians. What is transcendental is worked out in double precision.
namespace ComponentMath {

inline constexpr float Pi = 3.14159274f;

inline constexpr ComponentWise Abs{[](float x) { return std::fabs(x); }};
inline constexpr ComponentWise Sin{[](double x) { return static_cast<float>(std::sin(x)); }};
inline constexpr ComponentWise Cos{[](double x) { return static_cast<float>(std::cos(x)); }};
inline constexpr ComponentWise Tan{[](double x) { return static_cast<float>(std::tan(x)); }};
inline constexpr ComponentWise Asin{[](double x) { return static_cast<float>(std::asin(x)); }};
inline constexpr ComponentWise Acos{[](double x) { return static_cast<float>(std::acos(x)); }};
inline constexpr ComponentWise Atan{[](double x) { return static_cast<float>(std::atan(x)); }};
inline constexpr ComponentWise Exp{[](double x) { return static_cast<float>(std::exp(x)); }};
inline constexpr ComponentWise Log{[](double x) { return static_cast<float>(std::log(x)); }};
inline constexpr ComponentWise Sqrt{[](float x) { return std::sqrt(x); }};
inline constexpr ComponentWise Floor{[](float x) { return std::floor(x); }};
inline constexpr ComponentWise Ceil{[](float x) { return std::ceil(x); }};
inline constexpr ComponentWise Frac{[](float x) { return x - std::floor(x); }};
/// -1, 0 or 1. Throws when it is not a number.
inline constexpr ComponentWise Sign{[](float x) {
  if (x != x) throw std::domain_error("Not a number has no sign");
  return static_cast<float>((x > 0) - (x < 0));
}};
inline constexpr ComponentWise Radians{
    [](double x) { return static_cast<float>(x / 180 * 3.141592653589793); }};
inline constexpr ComponentWise Degrees{
    [](double x) { return static_cast<float>(x / 3.141592653589793 * 180); }};

inline constexpr ComponentWise Atan2{
    [](double y, double x) { return static_cast<float>(std::atan2(y, x)); }};
inline constexpr ComponentWise Pow{
    [](double x, double y) { return static_cast<float>(std::pow(x, y)); }};
inline constexpr ComponentWise FloorMod{[](double a, double b) {  // has the sign of b
  return static_cast<float>(a - std::floor(a / b) * b);
}};
inline constexpr ComponentWise Add{[](float a, float b) { return a + b; }};
inline constexpr ComponentWise Subtract{[](float a, float b) { return a - b; }};
inline constexpr ComponentWise Multiply{[](float a, float b) { return a * b; }};
inline constexpr ComponentWise Divide{[](float a, float b) { return a / b; }};

// Where one of the two is no number, the second is the answer.
inline constexpr ComponentWise Min{[](auto a, decltype(a) b) { return a < b ? a : b; }};

struct Greatest {
  template <class T>
  constexpr T operator()(T a, T b) const {
    return a > b ? a : b;
  }
  template <class T, class... More>
  constexpr T operator()(T a, T b, More... more) const {
    return (*this)((*this)(more...), (*this)(a, b));
  }
  template <class T>
  constexpr T operator()(T a) const {
    return a;
  }
};
inline constexpr ComponentWise Max{Greatest{}};

inline constexpr ComponentWise Clamp{
    // the lower bound wins
    [](float x, float low, float high) { return Max(low, Min(x, high)); }};
/// Not limited to 0 to 1.
inline constexpr ComponentWise Lerp{[](float a, float b, float t) { return (1 - t) * a + t * b; }};
inline constexpr ComponentWise Step{[](float edge, float x) { return edge > x ? 0.0f : 1.0f; }};
/// Soft between 0 and 1 only: x is not scaled to the edges, so with any others it jumps there.
inline constexpr ComponentWise SmoothStep{[](float low, float high, float x) {
  return x < low ? 0.0f : x > high ? 1.0f : x * x * (3 - 2 * x);
}};

constexpr float Square(float x) { return x * x; }
constexpr float ClampSymmetric(float x, float limit) { return Clamp(x, -limit, limit); }
/// Neither this nor Remap is limited. The value comes first.
constexpr float InverseLerp(float x, float a, float b) { return (x - a) / (b - a); }
constexpr float Remap(float x, float inMin, float inMax, float outMin, float outMax) {
  return InverseLerp(x, inMin, inMax) * (outMax - outMin) + outMin;
}
constexpr float RemapClamped(float x, float inMin, float inMax, float outMin, float outMax) {
  return Clamp(Remap(x, inMin, inMax, outMin, outMax), Min(outMin, outMax), Max(outMin, outMax));
}

inline float WrapAngle(float x) {  // to [0, 2 pi)
  const float rest = std::fmod(x, 2 * Pi);
  return rest < 0 ? rest + 2 * Pi : rest;
}
inline float WrapAngleSigned(float x) {  // to (-pi, pi]
  const float rest = WrapAngle(x);
  return rest > Pi ? rest - 2 * Pi : rest;
}
/// The short way between two angles of 0 to 2 pi.
inline float AngleDistance(float a, float b) {
  const float distance = std::fabs(a - b);
  return distance > Pi ? 2 * Pi - distance : distance;
}
/// The short way round.
inline float LerpAngle(float a, float b, float t) {
  if (b - a > Pi) return WrapAngle(Lerp(a + 2 * Pi, b, t));
  if (a - b > Pi) return WrapAngle(Lerp(a, b + 2 * Pi, t));
  return Lerp(a, b, t);
}

/// Never negative for a positive b.
constexpr int PositiveMod(int a, int b) { return a % b < 0 ? a % b + b : a % b; }
inline float PositiveMod(float a, float b) {
  const float rest = std::fmod(a, b);
  return rest < 0 ? rest + b : rest;
}
/// The multiple of b at or below a.
inline int FloorToMultiple(float a, float b) { return Mathf::ToInt(std::floor(a / b) * b); }
inline int FloorToMultiple(int a, int b) {
  return static_cast<int>(std::floor(static_cast<double>(a) / b) * b);
}

/// A half circle over 0 to 1: 0 at both ends, 1 in the middle.
inline float ArcProfile(float x) { return Sin(Acos(2 * Max(Min(x, 1.0f), 0.0f) - 1)); }

}  // namespace ComponentMath
}  // namespace halvorn

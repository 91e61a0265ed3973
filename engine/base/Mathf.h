#pragma once

#include <cmath>
#include <cstdint>
#include <limits>
#include <type_traits>

#include "engine/base/Time.h"

namespace engine {

/// Arithmetic on single numbers. Angles are in degrees.
struct Mathf {
  static constexpr float kPi = 3.14159265f;
  static constexpr float kDeg2Rad = kPi / 180;
  static constexpr float kRad2Deg = 180 / kPi;
  static constexpr float kInfinity = std::numeric_limits<float>::infinity();

  template <class T>
  static constexpr T Min(T a, T b) {
    return b < a ? b : a;
  }
  template <class T>
  static constexpr T Max(T a, T b) {
    return a < b ? b : a;
  }
  template <class T, class... More>
  static constexpr T Max(T a, T b, More... more) {
    return Max(Max(a, b), more...);
  }
  template <class T, class... More>
  static constexpr T Min(T a, T b, More... more) {
    return Min(Min(a, b), more...);
  }
  template <class T>
  static constexpr T Clamp(T value, std::type_identity_t<T> low, std::type_identity_t<T> high) {
    return value < low ? low : value > high ? high : value;
  }
  static constexpr float Clamp01(float value) { return Clamp(value, 0.0f, 1.0f); }
  static constexpr float Abs(float value) { return value < 0 ? -value : value; }
  static constexpr float Sign(float value) { return value < 0 ? -1.0f : 1.0f; }  ///< 1 for zero

  static float Round(float value) { return std::nearbyint(value); }  ///< halves go to even
  static int RoundToInt(float value) { return ToInt(Round(value)); }
  static int FloorToInt(float value) { return ToInt(std::floor(value)); }
  static int CeilToInt(float value) { return ToInt(std::ceil(value)); }
  /// Cuts off the fraction. What no int can hold gives the lowest int.
  static constexpr int ToInt(float value) {
    return value >= -2147483648.0f && value < 2147483648.0f ? static_cast<int>(value) : INT32_MIN;
  }

  static constexpr float LerpUnclamped(float a, float b, float t) { return a + (b - a) * t; }
  static constexpr float Lerp(float a, float b, float t) { return LerpUnclamped(a, b, Clamp01(t)); }
  /// Where `value` lies between a and b, 0 to 1; 0 when they are equal.
  static constexpr float InverseLerp(float a, float b, float value) {
    return a != b ? Clamp01((value - a) / (b - a)) : 0;
  }
  /// From a to b with a soft start and end.
  static constexpr float SmoothStep(float a, float b, float t) {
    t = Clamp01(t);
    return LerpUnclamped(a, b, t * t * (3 - 2 * t));
  }
  static constexpr float MoveTowards(float current, float target, float maxDelta) {
    return Abs(target - current) <= maxDelta ? target : current + Sign(target - current) * maxDelta;
  }

  /// Wraps into 0 to `length`.
  static float Repeat(float value, float length) {
    return Clamp(value - std::floor(value / length) * length, 0.0f, length);
  }
  static float PingPong(float value, float length) {
    return length - Abs(Repeat(value, length * 2) - length);
  }

  /// The short way round, above -180 up to 180.
  static float DeltaAngle(float current, float target) {
    const float delta = Repeat(target - current, 360);
    return delta > 180 ? delta - 360 : delta;
  }
  static float LerpAngle(float a, float b, float t) { return a + DeltaAngle(a, b) * Clamp01(t); }
  static float MoveTowardsAngle(float current, float target, float maxDelta) {
    const float delta = DeltaAngle(current, target);
    return -maxDelta < delta && delta < maxDelta ? target
                                                 : MoveTowards(current, current + delta, maxDelta);
  }

  /// Follows `target` like a critically damped spring that takes about `smoothTime` seconds.
  static float SmoothDamp(float current, float target, float& velocity, float smoothTime,
                          float maxSpeed = kInfinity, float deltaTime = Time::deltaTime);

  /// Smooth noise, 0 to 1, alike for alike coordinates; it repeats every 256.
  static float PerlinNoise(float x, float y);
};

}  // namespace engine

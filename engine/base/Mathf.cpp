/*
 * Damps a single number and makes gradient noise. Damping borrows the Vector2 version and leaves
 * its velocity with the caller; noise blends the slopes at the four corners of the lattice cell
 * around a point.
 */
#include "engine/base/Mathf.h"

#include "engine/base/Vector.h"

namespace engine {

float Mathf::SmoothDamp(float current, float target, float& velocity, float smoothTime,
                        float maxSpeed, float deltaTime) {
  Vector2 speed(velocity, 0);
  const Vector2 next =
      Vector2::SmoothDamp({current, 0}, {target, 0}, speed, smoothTime, maxSpeed, deltaTime);
  // Has to come back in on the next call, or the motion forgets its speed.
  velocity = speed.x;
  return next.x;
}

float Mathf::PerlinNoise(float x, float y) {
  const float left = std::floor(x), bottom = std::floor(y);
  x -= left;
  y -= bottom;
  const auto column = static_cast<std::uint32_t>(ToInt(left));
  const auto row = static_cast<std::uint32_t>(ToInt(bottom));

  // Every lattice point has a slope of its own in one of eight directions.
  auto slope = [&](int right, int up) {
    constexpr float kDiagonal = 0.70710678f;
    constexpr Vector2 kDirections[] = {{1, 0},
                                       {kDiagonal, kDiagonal},
                                       {0, 1},
                                       {-1, 0},
                                       {-kDiagonal, kDiagonal},
                                       {0, -1},
                                       {kDiagonal, -kDiagonal},
                                       {-kDiagonal, -kDiagonal}};
    // The mask repeats the pattern every 256 cells, below zero too: column -1 becomes 255.
    std::uint32_t hash = ((column + right) & 255) << 8 | ((row + up) & 255);
    hash = (hash ^ 0x9E3779B9u) * 0x85EBCA6Bu;
    hash = (hash ^ hash >> 15) * 0xC2B2AE35u;
    return Vector2::Dot(kDirections[hash >> 29], {x - right, y - up});
  };
  // Flat at 0 and 1, so that neighbouring cells join without a crease.
  auto fade = [](float t) { return t * t * t * (t * (t * 6 - 15) + 10); };

  const float lower = LerpUnclamped(slope(0, 0), slope(1, 0), fade(x));
  const float upper = LerpUnclamped(slope(0, 1), slope(1, 1), fade(x));
  // The blend stays within about 0.707 either way, which the factor brings to 0.5. Whole
  // coordinates always give 0.5.
  return Clamp01(0.5f + LerpUnclamped(lower, upper, fade(y)) * 0.70710678f);
}

}  // namespace engine

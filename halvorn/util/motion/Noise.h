#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Smooth random waves between about -1 and 1: zero at whole numbers, repeating every 256.
class PerlinNoise {
 public:
  PerlinNoise();  ///< like no other
  explicit PerlinNoise(int seed);

  float Noise1(float x) const;
  float Noise2(float x, float y) const;
  float Noise3(float x, float y, float z) const;

 private:
  static constexpr int kSize = 256;
  static constexpr int kRows =
      2 * kSize + 2;  // the first ones again, so that sums need no wrapping

  std::array<int, kRows> permutation_;
  std::array<float, kRows> gradients1_;
  std::array<Vector2, kRows> gradients2_;
  std::array<Vector3, kRows> gradients3_;
};

/// Octaves of noise, each finer than the one before.
class FractalNoise {
 public:
  /// `smoothness` is the fractal increment, `lacunarity` the step in frequency. A fraction of an
  /// octave counts in part.
  FractalNoise(float smoothness, float lacunarity, float octaves,
               std::shared_ptr<const PerlinNoise> noise = nullptr);

  float HybridMultifractal(float x, float y, float offset) const;
  float RidgedMultifractal(float x, float y, float offset, float gain) const;
  float Fbm(float x, float y) const;

 private:
  std::shared_ptr<const PerlinNoise> noise_;
  std::vector<float> exponents_;  ///< weight of each octave
  int intOctaves_;
  float octaves_;
  float lacunarity_;
};

/// The unrest of a hand or a head over game time. A higher speed shakes faster.
struct NoiseShake {
  static Vector3 GetOffset(float speed);
  static Vector3 GetOffsetDelta(float speed);  ///< how far it moved within the last second
  static float GetValue(float speed);

  /// The same throughout a run.
  static const FractalNoise& SharedNoise();
};

}  // namespace halvorn

#pragma once

#include <vector>

#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Smooth random waves through space between about -1 and 1, repeating every 256 metres, simplex
/// ones every 768. The same everywhere and always; may be asked from any thread.
struct LatticeNoise {
  static float Perlin(Vector3 at);   ///< 0 at whole numbers
  static float Simplex(Vector3 at);  ///< rounder, without a grid that one could see

  /// Sums octaves of anything that gives a value for a place.
  template <class Noise>
  static auto Fractal(const Noise& noise, Vector3 at, float frequency, int octaves,
                      float lacunarity, float persistence) {
    auto sum = noise(at * frequency);
    float total = 1;
    for (float weight = persistence; octaves > 1; --octaves, weight *= persistence) {
      frequency *= lacunarity;
      sum = sum + noise(at * frequency) * weight;
      total += weight;
    }
    return sum * (1 / total);
  }

  // Octaves, each finer by `lacunarity` and weaker by `persistence`; their weights add up to 1.
  static float FractalPerlin(Vector3 at, float frequency, int octaves, float lacunarity,
                             float persistence) {
    return Fractal(Perlin, at, frequency, octaves, lacunarity, persistence);
  }
  static float FractalSimplex(Vector3 at, float frequency, int octaves, float lacunarity,
                              float persistence) {
    return Fractal(Simplex, at, frequency, octaves, lacunarity, persistence);
  }
};

/// Random vectors out of such waves, looked up instead of worked out. They repeat every 8 metres.
class NoiseTile {
 public:
  using Noise = float (*)(Vector3 at);

  static const NoiseTile& Perlin();
  static const NoiseTile& Simplex();

  explicit NoiseTile(Noise noise);
  Vector3 At(Vector3 place) const;

 private:
  static constexpr int kSize = 32, kCell = 4;  // samples a side, and for each metre

  std::vector<Vector3> values_;
};

}  // namespace halvorn

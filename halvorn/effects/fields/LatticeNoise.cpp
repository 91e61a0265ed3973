#include "halvorn/effects/fields/LatticeNoise.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <utility>

#include "engine/base/Random.h"
#include "halvorn/util/motion/Noise.h"

namespace halvorn {

float LatticeNoise::Perlin(Vector3 at) {
  constexpr float kReach = 1.32f;  // its slopes are as short as can be
  static const PerlinNoise noise(1);
  return noise.Noise3(at.x, at.y, at.z) * kReach;
}

namespace {

/// 0 to 255 in disorder, twice, so that sums need no wrapping.
const std::array<std::uint8_t, 512>& Permutation() {
  static const auto table = [] {
    std::array<std::uint8_t, 512> it;
    std::iota(it.begin(), it.begin() + 256, std::uint8_t{0});
    RandomStream chance(1);
    for (int i = 255; i > 0; --i) std::swap(it[i], it[chance.Range(0, i + 1)]);
    std::copy_n(it.begin(), 256, it.begin() + 256);
    return it;
  }();
  return table;
}

/// What a corner of the lattice gives to a place nearby: one of twelve slopes.
float Slope(int hash, Vector3 way) {
  const int h = hash & 15;
  const float u = h < 8 ? way.x : way.y;
  const float v = h < 4 ? way.y : h == 12 || h == 14 ? way.x : way.z;
  return (h & 1 ? -u : u) + (h & 2 ? -v : v);
}

}  // namespace

float LatticeNoise::Simplex(Vector3 at) {
  const auto& table = Permutation();
  // Space is skewed so that cubes become the six tetrahedra that they are cut into.
  const float skew = (at.x + at.y + at.z) / 3;
  const Vector3 cell(std::floor(at.x + skew), std::floor(at.y + skew), std::floor(at.z + skew));
  const float back = (cell.x + cell.y + cell.z) / 6;
  const Vector3 in = at - cell + Vector3::One * back;
  // The way through the cube: along its longest part first.
  const Vector3 first(in.x >= in.y && in.x >= in.z, in.y > in.x && in.y >= in.z,
                      in.z > in.x && in.z > in.y);
  const Vector3 last(in.x < in.y && in.x < in.z, in.y <= in.x && in.y < in.z,
                     in.z <= in.x && in.z <= in.y);
  const Vector3 corners[] = {Vector3::Zero, first, Vector3::One - last, Vector3::One};
  float sum = 0;
  for (int i = 0; i < 4; ++i) {
    const Vector3 way = in - corners[i] + Vector3::One * (static_cast<float>(i) / 6);
    const float reach = 0.6f - way.SqrMagnitude();
    if (reach <= 0) continue;
    const Vector3 corner = cell + corners[i];
    const auto part = [](float value) { return static_cast<int>(value) & 255; };
    const int hash = table[part(corner.x) + table[part(corner.y) + table[part(corner.z)]]];
    sum += reach * reach * reach * reach * Slope(hash, way);
  }
  return 32 * sum;
}

// ---- The tile ----------------------------------------------------------------------------------

const NoiseTile& NoiseTile::Perlin() {
  static const NoiseTile tile(LatticeNoise::Perlin);
  return tile;
}
const NoiseTile& NoiseTile::Simplex() {
  static const NoiseTile tile(LatticeNoise::Simplex);
  return tile;
}

/// Three waves a place; far apart, so that they have nothing to do with each other. The edges are
/// blended, or the tile would show.
NoiseTile::NoiseTile(Noise noise) : values_(kSize * kSize * kSize) {
  constexpr float kPeriod = static_cast<float>(kSize) / kCell;
  const auto wave = [&](Vector3 at, float shift) {
    float sum = 0;
    for (int corner = 0; corner < 8; ++corner) {
      const Vector3 back(corner & 1, corner >> 1 & 1, corner >> 2);
      const Vector3 share = at / kPeriod;
      const auto weight = [](float share, float back) { return back > 0 ? share : 1 - share; };
      sum += noise(at - back * kPeriod + Vector3(shift, shift, 0)) * weight(share.x, back.x) *
             weight(share.y, back.y) * weight(share.z, back.z);
    }
    return sum * 2;
  };
  for (int i = 0; i < std::ssize(values_); ++i) {
    const Vector3 at = Vector3(i % kSize, i / kSize % kSize, i / kSize / kSize) / kCell;
    values_[i] = {wave(at, 20), wave(at, 60), wave(at, 110)};
  }
}

Vector3 NoiseTile::At(Vector3 place) const {
  place *= kCell;
  const Vector3 low(std::floor(place.x), std::floor(place.y), std::floor(place.z));
  const Vector3 in = place - low;
  const auto row = [](float low, int step) { return (static_cast<int>(low) + step) & (kSize - 1); };
  const int x0 = row(low.x, 0), x1 = row(low.x, 1);
  const int y0 = row(low.y, 0) * kSize, y1 = row(low.y, 1) * kSize;
  const int z0 = row(low.z, 0) * kSize * kSize, z1 = row(low.z, 1) * kSize * kSize;
  const auto edge = [&](int yz) {
    return Vector3::LerpUnclamped(values_[yz + x0], values_[yz + x1], in.x);
  };
  return Vector3::LerpUnclamped(Vector3::LerpUnclamped(edge(y0 + z0), edge(y1 + z0), in.y),
                                Vector3::LerpUnclamped(edge(y0 + z1), edge(y1 + z1), in.y), in.z);
}

}  // namespace halvorn

/*
 * Makes gradient noise from random tables, stacks it in octaves and reads it as a shake over game
 * time. PerlinNoise fills its tables in the constructor and only reads them afterwards.
 * FractalNoise samples it again and again, multiplying the coordinates by the lacunarity after
 * each octave. NoiseShake moves along x with time on fixed rows of y, through one shared
 * FractalNoise that is seeded from the clock.
 */
#include "halvorn/util/motion/Noise.h"

#include <utility>

#include "engine/base/Random.h"
#include "engine/base/Static.h"

namespace halvorn {
namespace {

// Flat at 0 and at 1, so that neighbouring cells join without a kink.
constexpr float SCurve(float t) { return t * t * (3 - 2 * t); }

/// The two lattice points around a coordinate and the way from each of them.
struct Cell {
  explicit Cell(float value) {
    const float low = std::floor(value);
    const int index = Mathf::ToInt(low);
    // The mask wraps negative indices too: -0.25 has low -1, so b0 is 255, b1 is 0, r0 is 0.75 and
    // r1 is -0.25.
    b0 = index & 255;
    b1 = (index + 1) & 255;
    r0 = value - low;
    r1 = r0 - 1;
  }
  int b0, b1;
  float r0, r1;
};

Vector3 OffsetAt(float time, float speed) {
  const FractalNoise& noise = NoiseShake::SharedNoise();
  // At speed 1 the first octave crosses one lattice cell in 100 seconds. The three rows of y below
  // make the axes move differently.
  const float t = time * 0.01f * speed;
  constexpr float kOffset = 0.58f;
  return {noise.HybridMultifractal(t, 15.73f, kOffset),
          noise.HybridMultifractal(t, 63.94f, kOffset), noise.HybridMultifractal(t, 0.2f, kOffset)};
}

}  // namespace

PerlinNoise::PerlinNoise() : PerlinNoise(Random::ClockSeed()) {}

PerlinNoise::PerlinNoise(int seed) {
  RandomStream random(seed);
  auto draw = [&] { return static_cast<float>(random.Range(0, 512) - 256) / 256; };

  // The order of the draws decides which tables a seed gives; moving one changes the noise for
  // every seed.
  for (int i = 0; i < kSize; ++i) {
    permutation_[i] = i;
    gradients1_[i] = draw();
    // Drawn again while all components are 0, since a zero vector has no direction to normalize.
    do {
      gradients2_[i].x = draw();
      gradients2_[i].y = draw();
    } while (gradients2_[i].SqrMagnitude() == 0);
    gradients2_[i].Normalize();
    do {
      gradients3_[i].x = draw();
      gradients3_[i].y = draw();
      gradients3_[i].z = draw();
    } while (gradients3_[i].SqrMagnitude() == 0);
    gradients3_[i].Normalize();
  }
  for (int i = kSize - 1; i > 0; --i)
    std::swap(permutation_[i], permutation_[random.Range(0, kSize)]);

  // A lookup adds a table value and a lattice index, each at most 255. The sum of up to 510 stays
  // inside these copied rows.
  for (int i = kSize; i < kRows; ++i) {
    permutation_[i] = permutation_[i - kSize];
    gradients1_[i] = gradients1_[i - kSize];
    gradients2_[i] = gradients2_[i - kSize];
    gradients3_[i] = gradients3_[i - kSize];
  }
}

float PerlinNoise::Noise1(float value) const {
  // At a whole number r0 is 0, which makes both the first slope and the blend 0, hence a result of
  // 0.
  const Cell x(value);
  return Mathf::LerpUnclamped(x.r0 * gradients1_[permutation_[x.b0]],
                              x.r1 * gradients1_[permutation_[x.b1]], SCurve(x.r0));
}

float PerlinNoise::Noise2(float valueX, float valueY) const {
  const Cell x(valueX), y(valueY);
  // The entry for x is added to the index of y and looked up again, so each corner gets its
  // gradient from both coordinates.
  const int left = permutation_[x.b0], right = permutation_[x.b1];
  auto edge = [&](int by, float ry) {
    return Mathf::LerpUnclamped(Vector2::Dot(gradients2_[permutation_[left + by]], {x.r0, ry}),
                                Vector2::Dot(gradients2_[permutation_[right + by]], {x.r1, ry}),
                                SCurve(x.r0));
  };
  return Mathf::LerpUnclamped(edge(y.b0, y.r0), edge(y.b1, y.r1), SCurve(y.r0));
}

float PerlinNoise::Noise3(float valueX, float valueY, float valueZ) const {
  const Cell x(valueX), y(valueY), z(valueZ);
  const int left = permutation_[x.b0], right = permutation_[x.b1];
  // Here bz is added after the second lookup, as a plain shift in the gradient table. Four edges
  // blend along x, two faces along y, and the last step along z.
  auto edge = [&](int by, float ry, int bz, float rz) {
    return Mathf::LerpUnclamped(
        Vector3::Dot(gradients3_[permutation_[left + by] + bz], {x.r0, ry, rz}),
        Vector3::Dot(gradients3_[permutation_[right + by] + bz], {x.r1, ry, rz}), SCurve(x.r0));
  };
  auto face = [&](int bz, float rz) {
    return Mathf::LerpUnclamped(edge(y.b0, y.r0, bz, rz), edge(y.b1, y.r1, bz, rz), SCurve(y.r0));
  };
  return Mathf::LerpUnclamped(face(z.b0, z.r0), face(z.b1, z.r1), SCurve(z.r0));
}

// Without a `noise` it makes its own, seeded from the clock. There is one weight more than whole
// octaves, for the fractional octave at the end.
FractalNoise::FractalNoise(float smoothness, float lacunarity, float octaves,
                           std::shared_ptr<const PerlinNoise> noise)
    : noise_(noise ? std::move(noise) : std::make_shared<PerlinNoise>()),
      intOctaves_(Mathf::Max(0, Mathf::ToInt(octaves))),
      octaves_(octaves),
      lacunarity_(lacunarity) {
  // Each octave weighs the same, which is what gives the shake its restlessness.
  exponents_.assign(intOctaves_ + 1, static_cast<float>(std::pow(double{lacunarity}, -smoothness)));
}

float FractalNoise::HybridMultifractal(float x, float y, float offset) const {
  float result = 0, weight = 1;
  for (int i = 0; i < intOctaves_; ++i) {
    const float signal = (noise_->Noise2(x, y) + offset) * exponents_[i];
    // Each octave is scaled by the product of the signals before it, capped at 1, so low places
    // stay smooth. Signals of 0.5 and 0.4 give 0.5 + 0.5 * 0.4 = 0.7 and leave a weight of 0.2.
    result += weight * signal;
    weight = Mathf::Min(weight * signal, 1.0f);
    x *= lacunarity_;
    y *= lacunarity_;
  }
  // The loop has already moved x and y on to the next octave. With 8.36 octaves the ninth counts
  // for 0.36.
  const float rest = octaves_ - static_cast<float>(intOctaves_);
  return result + rest * noise_->Noise2(x, y) * exponents_[intOctaves_];
}

float FractalNoise::RidgedMultifractal(float x, float y, float offset, float gain) const {
  auto ridge = [&] {
    // With a positive offset, noise near zero gives the crest of a ridge.
    const float height = offset - std::abs(noise_->Noise2(x, y));
    return height * height;
  };
  float signal = ridge(), result = signal;
  for (int i = 1; i < intOctaves_; ++i) {
    x *= lacunarity_;
    y *= lacunarity_;
    // Detail gathers on the ridges: a signal of 0.3 with a gain of 2 lets the next octave count
    // for 0.6.
    const float weight = Mathf::Clamp01(signal * gain);
    signal = ridge() * weight;
    result += signal * exponents_[i];
  }
  return result;
}

float FractalNoise::Fbm(float x, float y) const {
  float result = 0;
  for (int i = 0; i < intOctaves_; ++i) {
    result += noise_->Noise2(x, y) * exponents_[i];
    x *= lacunarity_;
    y *= lacunarity_;
  }
  const float rest = octaves_ - static_cast<float>(intOctaves_);
  return result + rest * noise_->Noise2(x, y) * exponents_[intOctaves_];
}

const FractalNoise& NoiseShake::SharedNoise() {
  static Static<std::shared_ptr<const FractalNoise>> shared;
  if (!*shared) shared = std::make_shared<const FractalNoise>(1.27f, 2.04f, 8.36f);
  return **shared;
}

Vector3 NoiseShake::GetOffset(float speed) { return OffsetAt(Time::time, speed); }

Vector3 NoiseShake::GetOffsetDelta(float speed) {
  // Both positions are worked out afresh, so no earlier call is needed. In the first second the
  // older time is negative, which the lattice wraps.
  return OffsetAt(Time::time, speed) - OffsetAt(Time::time - 1, speed);
}

float NoiseShake::GetValue(float speed) {
  // The second 0.01 makes this drift a hundred times slower than GetOffset at the same speed.
  return SharedNoise().HybridMultifractal(Time::time * 0.01f * speed * 0.01f, 15.7f, 0.65f);
}

}  // namespace halvorn

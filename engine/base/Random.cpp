/*
 * Draws random numbers from a 64-bit state and shapes them into ranges, directions, rotations and
 * colours. Each draw goes through Next(), which moves the state on by one step, so the number and
 * order of draws decide all that follows. The shared stream and the seed counter are Statics and
 * begin anew with ResetStatics().
 */
#include "engine/base/Random.h"

#include <chrono>

#include "engine/base/Static.h"

namespace engine {

RandomStream& Random::Stream() {
  static Static<RandomStream> stream;
  return stream;
}

int Random::ClockSeed() {
  static Static<int> calls;
  const int call = ++*calls;
  // Repeatable seeds are simply 1, 2, 3 in the order of the calls.
  if (repeatable) return call;
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  // The count keeps calls within the same microsecond apart.
  return static_cast<int>(std::chrono::duration_cast<std::chrono::microseconds>(now).count()) +
         call;
}

RandomStream::RandomStream(int seed) {
  // Seeds are often small and close together; their bits are spread first.
  state_ = static_cast<std::uint32_t>(seed) + 0x9E3779B97F4A7C15u;
  state_ = (state_ ^ state_ >> 30) * 0xBF58476D1CE4E5B9u;
  state_ = (state_ ^ state_ >> 27) * 0x94D049BB133111EBu;
  state_ ^= state_ >> 31;
}

std::uint32_t RandomStream::Next() {
  const std::uint64_t old = state_;
  state_ = old * 6364136223846793005u + 1442695040888963407u;
  const auto mixed = static_cast<std::uint32_t>((old >> 18 ^ old) >> 27);
  const auto turn = static_cast<std::uint32_t>(old >> 59);
  // Turns the bits right. The mask keeps the left shift below 32 when `turn` is 0.
  return mixed >> turn | mixed << (-turn & 31);
}

// 24 bits fit a float exactly, and dividing by 2^24 - 1 lets the largest draw give exactly 1.
float RandomStream::value() { return static_cast<float>(Next() >> 8) / 16777215; }

float RandomStream::Range(float low, float high) {
  return Mathf::Clamp(Mathf::LerpUnclamped(low, high, value()), Mathf::Min(low, high),
                      Mathf::Max(low, high));
}

int RandomStream::Range(int low, int high) {
  const auto from = static_cast<std::uint32_t>(low), to = static_cast<std::uint32_t>(high);
  // Drawn before the bounds are compared, so that equal ones use up a draw too.
  const std::uint64_t drawn = Next();
  // The upper half of the product scales the draw: for 0 to 10, a draw of 2^31 gives 5. Unsigned
  // spans can't overflow, even from the lowest int to the highest.
  if (low <= high) return static_cast<int>(from + (drawn * (to - from) >> 32));
  return static_cast<int>(from - (drawn * (from - to) >> 32));
}

Vector3 RandomStream::onUnitSphere() {
  const float z = Range(-1.0f, 1.0f);
  const float angle = value() * 2 * Mathf::kPi;
  const float radius = std::sqrt(Mathf::Max(0.0f, 1 - z * z));
  return {radius * std::cos(angle), radius * std::sin(angle), z};
}

Vector3 RandomStream::insideUnitSphere() {
  const Vector3 direction = onUnitSphere();
  // Volume grows with the cube of the radius; without the root, points would crowd at the centre.
  return direction * std::cbrt(value());
}

Vector2 RandomStream::insideUnitCircle() {
  const float angle = value() * 2 * Mathf::kPi;
  const float radius = std::sqrt(value());
  return {radius * std::cos(angle), radius * std::sin(angle)};
}

Quaternion RandomStream::rotation() {
  const float share = value();
  const float a = value() * 2 * Mathf::kPi;
  const float b = value() * 2 * Mathf::kPi;
  const float p = std::sqrt(1 - share), q = std::sqrt(share);
  return {p * std::sin(a), p * std::cos(a), q * std::sin(b), q * std::cos(b)};
}

Color RandomStream::ColorHSV(float hueMin, float hueMax, float saturationMin, float saturationMax,
                             float valueMin, float valueMax) {
  // Separate statements fix the order of the draws, which function arguments would leave open.
  const float hue = Range(hueMin, hueMax);
  const float saturation = Range(saturationMin, saturationMax);
  return Color::HSVToRGB(hue, saturation, Range(valueMin, valueMax));
}

}  // namespace engine

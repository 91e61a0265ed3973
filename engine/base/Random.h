#pragma once

#include <cstdint>
#include <type_traits>

#include "engine/base/Color.h"
#include "engine/base/Quaternion.h"

namespace engine {

/// A sequence of random numbers that follows from its seed alone. For what is only seen or heard:
/// a stream of its own leaves the game's sequence as it was.
///
/// The sequence and the number of draws that each operation makes are frozen. Levels are rebuilt
/// from them.
class RandomStream {
 public:
  RandomStream() : RandomStream(0) {}
  explicit RandomStream(int seed);

  float value();  ///< 0 to 1, both included
  /// Both ends included.
  float Range(float low, float high);
  /// `high` excluded. Equal bounds give that value, reversed ones count down; both draw as well.
  int Range(int low, int high);
  template <class A, class B>
  auto Range(A low, B high) {
    using Number = std::conditional_t<std::is_integral_v<A> && std::is_integral_v<B>, int, float>;
    return Range(static_cast<Number>(low), static_cast<Number>(high));
  }

  Vector3 onUnitSphere();      ///< two draws
  Vector3 insideUnitSphere();  ///< three draws
  Vector2 insideUnitCircle();  ///< two draws
  Quaternion rotation();       ///< three draws, every rotation equally likely
  /// Three draws: hue, saturation, value.
  Color ColorHSV(float hueMin = 0, float hueMax = 1, float saturationMin = 0,
                 float saturationMax = 1, float valueMin = 0, float valueMax = 1);

  bool operator==(const RandomStream&) const = default;

 private:
  std::uint32_t Next();

  std::uint64_t state_;
};

/// The one sequence that everything random in the game's course is drawn from.
struct Random {
  /// A seed that no other call and no other run gets. With `repeatable`, which tests and replayed
  /// runs set, every run gets the same ones.
  static int ClockSeed();
  static inline bool repeatable = false;

  static void InitState(int seed) { Stream() = RandomStream(seed); }
  /// All there is to save and restore: `RandomStream before = Random::Stream();`
  static RandomStream& Stream();

  static float value() { return Stream().value(); }
  template <class A, class B>
  static auto Range(A low, B high) {
    return Stream().Range(low, high);
  }
  static Vector3 onUnitSphere() { return Stream().onUnitSphere(); }
  static Vector3 insideUnitSphere() { return Stream().insideUnitSphere(); }
  static Vector2 insideUnitCircle() { return Stream().insideUnitCircle(); }
  static Quaternion rotation() { return Stream().rotation(); }
  template <class... Bounds>
  static Color ColorHSV(Bounds... bounds) {
    return Stream().ColorHSV(bounds...);
  }
};

}  // namespace engine

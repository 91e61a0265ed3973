#pragma once

#include <string_view>

namespace engine {

/// Named groups of sounds with a volume of their own. Every sound goes through one, and all of them
/// through "Master". A bus exists as soon as it is named.
struct Bus {
  /// What loops in a bus goes through one more, so that it can be turned down alone: that of
  /// "Effects" is "Effects loops".
  static constexpr std::string_view kLoops = " loops";
  static float Volume(std::string_view bus, bool loops = false);

  /// One factor of a bus's volume; `by` tells whose it is, so that several can turn it down at
  /// once.
  static void SetVolume(std::string_view bus, std::string_view by, float volume, float fade = 0);

  /// Lets volumes that fade move on.
  static void Advance(float seconds);
  static void Reset();
};

}  // namespace engine

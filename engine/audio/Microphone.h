#pragma once

#include <string>
#include <vector>

#include "engine/base/Tracked.h"

namespace engine {

class AudioClip;

/// Records voices. One device at a time.
struct Microphone {
  static std::vector<std::string> Devices();

  /// Records into a new clip, from its beginning again whenever it is full; an empty name takes the
  /// default device. None, after one warning, when there is nothing to record with.
  static Ref<AudioClip> Start(const std::string& device, float seconds);
  static void End();

  /// Where in the clip the next value goes; 0 until the device has delivered something.
  static int GetPosition();
};

}  // namespace engine

#pragma once

#include <cstdint>
#include <memory>
#include <span>

namespace engine {

class AudioSamples;

/// A sound that was started. It may have ended long ago.
struct Sound {
  std::uint32_t slot = 0, serial = 0;
};

/// How a sound reaches the ears; brought up to date once a frame.
struct Hearing {
  float left = 1, right = 1;  ///< volume on each side
  float pitch = 1;            ///< speed; 0 stands still
  bool loop = false;
  float clear = 1;       ///< 0 to 1: how much of what is high comes through
  bool isMusic = false;  ///< and so never gives way to warnings
};

/// Adds up all sounds that play. Their clocks run with the frames, whether or not there is a
/// device; the device has a thread and cursors of its own, so a run goes the same with and without.
class Mixer {
 public:
  static Sound Start(std::shared_ptr<const AudioSamples> samples, const Hearing& hearing,
                     float atSeconds = 0);
  static bool IsPlaying(Sound sound);
  static bool Warns(Sound sound);  ///< and tells of danger
  static void Set(Sound sound, const Hearing& hearing);
  static void Stop(Sound sound);
  static float Position(Sound sound);  ///< seconds; 0 when it has ended
  /// Copies the values that were played last; leaves them before it is heard and when it has ended.
  static void Look(Sound sound, int channel, std::span<float> values);

  /// Replaces values of a sound that may be playing.
  static void Write(const AudioSamples& samples, std::int64_t at, std::span<const float> values);

  /// Lets the clocks run and tells the device what has changed.
  static void Advance(float seconds);

  /// Writes the next stretch, left and right in turn. The device calls it; so may a test.
  static void Render(float* output, int frames);

  /// Starts to be heard. Without a usable device that is said once, and the game goes on silently.
  static bool OpenDevice();
  static void CloseDevice();
  static bool HasDevice();

  static void Reset();
};

}  // namespace engine

#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/Vector.h"
#include "engine/scene/Object.h"

namespace engine {

enum class Wave { Sine, Triangle, Saw, Square, Noise };

/// One voice of a sound: a wave, or noise, that swells and dies away, once or as a row of notes.
struct SoundLayer {
  Wave wave = Wave::Sine;
  float volume = 1;       ///< against the other layers
  float frequency = 440;  ///< Hz; noise has none
  std::string notes;      ///< "D2 A2 F3" instead of a frequency; "-" is a rest
  float pan = 0;          ///< -1 left to 1 right; heard in stereo sounds

  float start = 0;   ///< seconds
  float attack = 0;  ///< seconds to full volume
  float hold = 0;    ///< seconds at full volume
  float decay = 0;   ///< seconds to silence; with hold and decay 0 it lasts as long as the sound

  int repeat = 1;     ///< times; with notes, times through all of them
  float every = 0;    ///< seconds from one to the next; 0 plays them all at once
  float scatter = 0;  ///< 0 to 1: how much repeats stray in time and volume

  float slide = 0;    ///< semitones that the pitch has moved by the end
  float vibrato = 0;  ///< semitones up and down
  float tremolo = 0;  ///< 0 to 1 of the volume, up and down
  float rate = 5;     ///< Hz, of vibrato and tremolo

  float highpass = 0;   ///< Hz, takes away what is lower
  float lowpass = 0;    ///< Hz, takes away what is higher; 0 nothing
  float lowpassTo = 0;  ///< Hz that the low-pass reaches by the end; 0 stays
  float ring = 0;       ///< 0 to 1: how much the low-pass sings at its edge
};

/// Sound as numbers: -1 to 1, channels side by side, AudioClip::kRate a second.
struct AudioSamples {
  AudioSamples(std::vector<float> values, int channels);

  std::vector<float> values;  ///< followed by the first frame again, to blend into
  int channels;
  std::int64_t frames;
};

/// A sound to be played. Its recipe, NAME.sound, is worked out in the background when
/// it is loaded; whoever asks too early waits.
class AudioClip : public Asset {
 public:
  static constexpr int kRate = 48000;
  using TakeList = std::vector<std::shared_ptr<const AudioSamples>>;

  /// Seconds.
  float Length() const;
  /// One of its takes.
  std::shared_ptr<const AudioSamples> Take(int index) const;
  int Takes() const;
  /// Whether asking for a take will not have to wait.
  bool IsReady() const;
  bool IsLoop() const { return loop_; }

  /// Replaces what it sounds like.
  void SetSamples(std::vector<float> values, int channels = 1) {
    SetSamples(std::make_shared<AudioSamples>(std::move(values), channels));
  }
  void SetSamples(std::shared_ptr<const AudioSamples> samples) { samples_ = {std::move(samples)}; }

  void OnLoaded() override;

 private:
  float length_ = 1;     ///< seconds, without what rings on in the room
  float volume_ = 0.5f;  ///< its loudest moment, 0 to 1
  bool loop_ = false;    ///< made to go round: what rings over its end is heard at its start
  bool stereo_ = false;
  int takes_ = 1;       ///< how many that differ a little; each time another is played
  float room_ = 0;      ///< 0 to 1: how much of it is echo
  float roomTime_ = 1;  ///< seconds until the echo is gone
  std::vector<SoundLayer> layers_;

  const TakeList& Samples() const;

  std::string recipe_;  ///< as text
  mutable TakeList samples_;

  TYPE(AudioClip, Asset)
};

}  // namespace engine

#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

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

/// Sound as numbers: -1 to 1, channels side by side, AudioClip::kRate a second. How long it is, is
/// known at once; the numbers may still have to be worked out.
class AudioSamples {
 public:
  using Cook = std::function<std::vector<float>()>;

  AudioSamples(std::vector<float> values, int channels);
  AudioSamples(std::int64_t frames, int channels, Cook cook, bool isWarning = false);

  const std::int64_t frames;
  const int channels;
  const bool isWarning = false;  ///< what else is heard gives way to it

  /// Works them out in the background, if nobody has yet.
  void Prepare() const;
  /// The same recipe, not yet worked out; none once it was.
  std::shared_ptr<const AudioSamples> Anew() const;
  bool IsReady() const { return ready_; }
  /// Followed by the first frame again, to blend into. Waits for them.
  std::vector<float>& Values() const;

 private:
  void Finish() const;

  mutable Cook cook_;
  mutable std::vector<float> values_;
  mutable std::once_flag finished_;
  mutable std::atomic<bool> ready_ = false;
  mutable std::future<void> work_;  ///< last: it must end before the rest does
};

/// A sound to be played. Its recipe, NAME.sound, is worked out when it is first played.
class AudioClip : public Asset {
 public:
  static constexpr int kRate = 48000;

  using TakeList = std::vector<std::shared_ptr<const AudioSamples>>;

  float Length() const;                        ///< seconds
  float OwnLength() const { return length_; }  ///< seconds, without what rings on in the room
  /// One of its takes; none if it is empty. Music takes much room: it is there while somebody holds
  /// it, and worked out anew the next time.
  std::shared_ptr<const AudioSamples> Take(int index) const;
  int Takes() const { return static_cast<int>(samples_.size()); }
  bool IsLoop() const { return loop_; }
  /// What is left of a volume that begins beside others of its kind: of many pellets that hit at
  /// once, only the first two are heard in full.
  float JoinCrowd(float volume) const;

  /// Replaces what it sounds like.
  void SetSamples(std::vector<float> values, int channels = 1) {
    SetSamples(std::make_shared<AudioSamples>(std::move(values), channels));
  }
  void SetSamples(std::shared_ptr<const AudioSamples> samples) { samples_ = {std::move(samples)}; }

  void OnLoaded() override;

 private:
  float length_ = 1;     ///< seconds, see OwnLength
  float volume_ = 0.5f;  ///< its loudest moment, 0 to 1
  bool loop_ = false;    ///< made to go round: what rings over its end is heard at its start
  bool stereo_ = false;
  int takes_ = 1;       ///< how many that differ a little; each time another is played
  float room_ = 0;      ///< 0 to 1: how much of it is echo
  float roomTime_ = 1;  ///< seconds until the echo is gone
  float drive_ = 0;  ///< 0 to 1: how hard it is pressed, before the room; fuller, and never louder
  bool warning_ = false;  ///< tells of danger: whatever would cover it is turned down meanwhile
  std::vector<SoundLayer> layers_;

  TakeList samples_;
  mutable std::weak_ptr<const AudioSamples> music_;

  TYPE(AudioClip, Asset)
};

}  // namespace engine

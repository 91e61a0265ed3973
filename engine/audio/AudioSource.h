#pragma once

#include <string>
#include <vector>

#include "engine/audio/Mixer.h"
#include "engine/scene/Behaviour.h"

namespace engine {

class AudioClip;

enum class AudioRolloffMode {
  Logarithmic,  ///< half as loud at twice the distance
  Linear,       ///< silent at maxDistance
};

/// Plays sounds from where it is. Its clock runs without a sound device too, so that what waits for
/// the end of a sound goes on.
class AudioSource : public Behaviour {
 public:
  Ref<AudioClip> clip;  ///< what Play starts; one that plays already goes on
  float volume = 1;     ///< 0 to 1
  float pitch = 1;      ///< speed; 0 stands still. Also bends what plays already
  bool loop = false;
  bool mute = false;        ///< plays on unheard
  bool playOnAwake = true;  ///< whenever it is enabled
  float spatialBlend = 1;   ///< 0 is heard everywhere alike, 1 from its place
  float minDistance = 1;    ///< metres, up to which it is heard in full
  float maxDistance = 500;  ///< metres, from which on it gets no quieter, or is silent if Linear
  AudioRolloffMode rolloffMode = AudioRolloffMode::Logarithmic;
  float dopplerLevel = 1;       ///< how much its speed bends its pitch
  std::string bus = "Effects";  ///< see AudioMixer

  /// Plays `clip` from its beginning.
  void Play();
  /// Plays once, beside everything else that it plays.
  void PlayOneShot(Ref<AudioClip> clip, float volumeScale = 1);
  void Pause();
  void UnPause();
  /// Ends all that it plays.
  void Stop();

  /// Whether anything is heard of it, one-shots included; false while paused.
  bool isPlaying() const;

  float PlaybackTime() const;  ///< seconds into the clip
  void SetPlaybackTime(float seconds);

  /// The last values that were heard of the clip, on one of its channels.
  void GetOutputData(std::vector<float>& samples, int channel = 0) const;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  struct Voice {
    Sound sound;
    float volume = 1;
    Ref<AudioClip> crowd;  ///< that it has yet to join, see AudioClip::JoinCrowd
  };
  Voice Begin(AudioClip& clip, float volume, bool loop, float at);
  void Listen();
  void Hear(Voice& voice, bool loop);
  bool Refresh();  ///< false when all has ended

  Voice main_;
  std::vector<Voice> oneShots_;
  float startAt_ = 0;  ///< where Play begins, once
  bool paused_ = false;
  Hearing hearing_;
  float doppler_ = 1;
  bool isNew_ = false;  ///< it may be moved yet before anything is heard of it
  bool isHidden_ = false;
  float hidden_ = 0, nextLook_ = 0;  ///< by a wall; looked at now and then
  Vector3 lastPosition_;

  TYPE(AudioSource, Behaviour)

 public:
  /// Brings all that play up to date with their fields and places.
  static void RefreshAll();
  /// Whether one on that object, or below it, plays what tells of danger.
  static bool Warns(const Transform& object);
};

}  // namespace engine

#pragma once

#include <string>

#include "engine/scene/Behaviour.h"

namespace engine {

/// A film by its name and length. There is no decoder: nothing of it is ever seen.
class VideoClip : public Asset {
 public:
  float length = 0;  ///< seconds

  TYPE(VideoClip, Asset)
};

/// Stands in for a film: its clock runs, so that whoever waits for the end gets on.
class VideoPlayer : public Behaviour {
 public:
  Ref<VideoClip> clip;
  float playbackSpeed = 1;
  bool isLooping = false;
  bool playOnAwake = false;

  void Play();  ///< goes on after Pause; ends at once without a clip
  void Pause() { isPlaying_ = false; }
  void Stop();
  bool isPlaying() const { return isPlaying_; }
  float time() const { return time_; }
  float length() const { return clip ? clip->length : 0; }

 protected:
  void Awake() override;
  void Update() override;

 private:
  float time_ = 0;
  bool isPlaying_ = false;

  TYPE(VideoPlayer, Behaviour)
};

}  // namespace engine

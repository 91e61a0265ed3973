/*
 * Runs the clock of a film without showing it: Play starts it, and Update moves it on by unscaled
 * time until it wraps around or stops at the end.
 */
#include "engine/services/VideoPlayer.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"

namespace engine {

DESCRIBE(VideoClip, FIELDS(length))
DESCRIBE(VideoPlayer, FIELDS(clip, playbackSpeed, isLooping, playOnAwake), CALLS(Play, Pause, Stop))

void VideoPlayer::Awake() {
  if (playOnAwake) Play();
}

void VideoPlayer::Play() {
  // A film that ran to its end stands at its full length and starts over; a paused one goes on.
  if (time_ >= length()) time_ = 0;
  isPlaying_ = length() > 0;
}

void VideoPlayer::Stop() {
  isPlaying_ = false;
  time_ = 0;
}

void VideoPlayer::Update() {
  if (!isPlaying_) return;
  time_ += Time::unscaledDeltaTime * playbackSpeed;
  if (time_ < length()) return;
  if (isLooping && length() > 0) {
    // Keeps what went beyond the end: at 10.5 of 10 seconds it goes on at 0.5.
    time_ = std::fmod(time_, length());
  } else {
    time_ = length();
    isPlaying_ = false;
  }
}

}  // namespace engine

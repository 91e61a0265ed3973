#pragma once

#include "engine/audio/AudioClip.h"

namespace engine {

/// Works out a sound layer by layer.
///
/// In a loop everything goes round: what rings over the end is added to the beginning, and lasting
/// tones are tuned so that they fit in a whole number of times.
class Synth {
 public:
  Synth(float seconds, bool loop, bool stereo, int take);
  /// How long it will be in the end, room and all.
  static int Frames(float seconds, bool loop, float roomShare, float roomSeconds);

  void Add(const SoundLayer& layer);
  /// Bends what is loud, so that the rest comes nearer to it. What is low gets overtones, which
  /// small speakers can play.
  void Press(float drive);
  /// Lets it ring in a room. Outside loops the sound gets longer by that.
  void AddRoom(float share, float seconds);
  /// Makes its loudest moment `volume`, so that it never clips, and its ends silent.
  std::vector<float> Finish(float volume) &&;

 private:
  void AddTone(const SoundLayer& layer, float frequency, float start, float volume);

  std::vector<float> left_, right_;
  bool loop_, stereo_;
  int take_;
  std::uint32_t seed_ = 0;
};

/// "A4 Bb3 -" in Hz, 0 for a rest. Throws when one is no note.
std::vector<float> NoteFrequencies(std::string_view notes);

}  // namespace engine

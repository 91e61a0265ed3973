#pragma once

#include <vector>

#include "engine/base/Tracked.h"
#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace engine {
class AudioClip;
class AudioSource;
}  // namespace engine

namespace halvorn {

struct RandomPitchAudio {
  /// Plays one of the clips at a pitch between x and y, slower in slow motion. The pitch stays on
  /// the source. Does nothing when the source or the chosen clip is missing.
  static void PlayOneShot(Ref<AudioSource> source, const std::vector<Ref<AudioClip>>& clips,
                          Vector2 pitchRange = {1, 1});
};

}  // namespace halvorn

#include "halvorn/effects/triggers/RandomPitchAudio.h"

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Random.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

void RandomPitchAudio::PlayOneShot(Ref<AudioSource> source,
                                   const std::vector<Ref<AudioClip>>& clips, Vector2 pitchRange) {
  static RandomStream random;  // what is only heard must not change the game's own sequence
  if (!source || clips.empty()) return;
  const Ref<AudioClip> clip = clips[random.Range(0, clips.size())];
  if (!clip) return;
  const float pitch = pitchRange == Vector2(1, 1) ? 1 : random.Range(pitchRange.x, pitchRange.y);
  source->pitch = pitch * TimeScaleUtility::SoundPace();
  source->PlayOneShot(clip);
}

}  // namespace halvorn

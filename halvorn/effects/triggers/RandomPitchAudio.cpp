/*
 * Plays a randomly chosen clip once, at a pitch drawn from a range and scaled by the pace of
 * sound.
 */
#include "halvorn/effects/triggers/RandomPitchAudio.h"

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

void RandomPitchAudio::PlayOneShot(Ref<AudioSource> source,
                                   const std::vector<Ref<AudioClip>>& clips, Vector2 pitchRange) {
  if (!source || clips.empty()) return;
  RandomStream& chance = Looks::Chance();
  const Ref<AudioClip> clip = clips[chance.Range(0, clips.size())];
  // An empty entry in the list can be drawn; the source then keeps its pitch.
  if (!clip) return;
  // The range (1, 1) takes no number from the random stream.
  const float pitch = pitchRange == Vector2(1, 1) ? 1 : chance.Range(pitchRange.x, pitchRange.y);
  source->pitch = pitch * TimeScaleUtility::SoundPace();
  source->PlayOneShot(clip);
}

}  // namespace halvorn

#include "halvorn/player/body/ClipSoundRelay.h"

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/triggers/RandomPitchAudio.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

RECORD(ClipSlot, clips, pitch)
DESCRIBE(ClipSoundRelay, FIELDS(grab, climb, letGo, fall, hardImpact),
         CALLS(OnStart_LedgeClimb, OnEvent_ClimbUp, OnStop_LedgeClimb, OnEvent_FallImpact))

void ClipSoundRelay::Play(const ClipSlot& slot) {
  RandomPitchAudio::PlayOneShot(CachedAudioSource(), slot.clips, slot.pitch);
}

void ClipSoundRelay::OnEvent_FallImpact(float impact) {
  if (impact < hardImpact) return;
  Play(fall);
  if (const auto player = PlayerCharacter::Instance())
    player->MakeNoise(GameSettings::Instance()->alertRadius);
}

}  // namespace halvorn

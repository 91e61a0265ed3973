#include "halvorn/player/body/ClipSoundRelay.h"

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/triggers/RandomPitchAudio.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"

namespace halvorn {

RECORD(ClipSlot, clips, pitch)
DESCRIBE(ClipSoundRelay, FIELDS(grab, climb, letGo, takeUp, putAway, thrown, fall, hardImpact),
         CALLS(OnStart_LedgeClimb, OnEvent_ClimbUp, OnStop_LedgeClimb, OnStart_SelectSlot,
               OnStart_OutOfControl, OnEvent_FallImpact))

void ClipSoundRelay::Play(const ClipSlot& slot) {
  RandomPitchAudio::PlayOneShot(CachedAudioSource(), slot.clips, slot.pitch);
}

void ClipSoundRelay::OnStart_SelectSlot() {
  const auto hub = dynamic_cast<PlayerEventHub*>(Router().Get());
  if (hub) Play(hub->SelectSlot.GetPayload() == 0 ? putAway : takeUp);
}

void ClipSoundRelay::OnEvent_FallImpact(float impact) {
  if (impact < hardImpact) return;
  Play(fall);
  if (const auto player = PlayerCharacter::Instance())
    player->MakeNoise(GameSettings::Instance()->alertRadius);
}

}  // namespace halvorn

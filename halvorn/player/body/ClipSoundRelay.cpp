/*
 * Plays one-shot clips on this object's audio source as the hub reports what the player does. Most
 * handlers just pass their slot to Play, while those for landing, letting go and changing slots
 * check the state first. A hard landing and death go through PlayLoudly, which also makes the
 * player's noise with the alert radius from the game settings.
 */
#include "halvorn/player/body/ClipSoundRelay.h"

#include "engine/audio/AudioClip.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/triggers/RandomPitchAudio.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/abilities/JumpAbility.h"

namespace halvorn {

RECORD(ClipSlot, clips, pitch)
DESCRIBE(ClipSoundRelay,
         FIELDS(grab, climb, letGo, takeUp, putAway, draw, release, leap, thrown, recovered, shaken,
                halted, fall, death, hardImpact),
         CALLS(OnStart_LedgeClimb, OnEvent_ClimbUp, OnStop_LedgeClimb, OnStart_SelectSlot,
               OnStart_Aim, OnStop_Aim, OnStart_AirJump, OnStart_OutOfControl, OnStop_OutOfControl,
               OnStart_CameraShake, OnEvent_Stop, OnEvent_FallImpact, OnStart_Dead))

void ClipSoundRelay::Play(const ClipSlot& slot) {
  RandomPitchAudio::PlayOneShot(CachedAudioSource(), slot.clips, slot.pitch);
}

void ClipSoundRelay::PlayLoudly(const ClipSlot& slot) {
  Play(slot);
  // Without a player the sound is still heard, and only the noise is left out.
  if (const auto player = PlayerCharacter::Instance())
    player->MakeNoise(GameSettings::Instance()->alertRadius);
}

/// Who has climbed up has nothing to let go of.
void ClipSoundRelay::OnStop_LedgeClimb() {
  const auto ability = CachedRoot()->GetComponentInChildren<JumpAbility>();
  if (ability && ability->Climbing()) Play(letGo);
}

void ClipSoundRelay::OnStart_SelectSlot() {
  const auto hub = dynamic_cast<PlayerEventHub*>(Router().Get());
  // Slot 0 stands for empty hands here: changing to it sounds like putting away, to any other like
  // taking up.
  if (hub) Play(hub->SelectSlot.GetPayload() == 0 ? putAway : takeUp);
}

void ClipSoundRelay::OnEvent_FallImpact(float impact) {
  // The limit itself counts as hard: with 0.2, an impact of 0.2 is heard and 0.19 is silent.
  if (impact >= hardImpact) PlayLoudly(fall);
}

}  // namespace halvorn

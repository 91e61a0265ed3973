/*
 * Posts a sound event when a collider enters, if wanted only for one that belongs to the player.
 */
#include "halvorn/effects/triggers/TriggerSoundEvent.h"

#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

DESCRIBE(TriggerSoundEvent, FIELDS(soundEvent, playerOnly), MUST_HAVE(soundEvent))

void TriggerSoundEvent::OnTriggerEnter(Collider& other) {
  // Checking enabled() keeps it silent while switched off, even if the callback still comes.
  if (enabled() && (!playerOnly || PlayerCharacter::WhoseBody(other)))
    SoundEventManager::PostEvent(soundEvent, gameObject);
}

}  // namespace halvorn

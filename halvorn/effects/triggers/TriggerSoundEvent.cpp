#include "halvorn/effects/triggers/TriggerSoundEvent.h"

#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(TriggerSoundEvent, FIELDS(soundEvent, playerOnly))

void TriggerSoundEvent::OnTriggerEnter(Collider& other) {
  if (enabled() && (!playerOnly || other.gameObject->layer == Layer::Player))
    SoundEventManager::PostEvent(soundEvent, gameObject);
}

}  // namespace halvorn

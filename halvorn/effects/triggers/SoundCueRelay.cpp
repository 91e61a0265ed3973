/*
 * Posts one of two sound events on its object when asked by name; the flag holds back
 * PlaySecondIfEnabled alone, while PlaySecond ignores it.
 */
#include "halvorn/effects/triggers/SoundCueRelay.h"

#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(SoundCueRelay, FIELDS(firstSound, secondSound, secondEnabled),
         CALLS(PlayFirst, PlaySecond, PlaySecondIfEnabled))
AT_START(NeedsOneOf("SoundCueRelay", {"firstSound", "secondSound"}));

void SoundCueRelay::PlaySecondIfEnabled() {
  if (secondEnabled) PlaySecond();
}

void SoundCueRelay::Post(const std::string& event) {
  SoundEventManager::PostEvent(event, gameObject);
}

}  // namespace halvorn

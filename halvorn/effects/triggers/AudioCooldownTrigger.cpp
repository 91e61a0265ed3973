/*
 * Posts a sound event when triggered, then drops further calls until the cooldown has run out in
 * unscaled time.
 */
#include "halvorn/effects/triggers/AudioCooldownTrigger.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(AudioCooldownTrigger, FIELDS(eventName, cooldown), CALLS(Trigger), ALIAS(Hit, Trigger),
         MUST_HAVE(eventName))

void AudioCooldownTrigger::Trigger() {
  const double now = Time::unscaledTime;
  // A call exactly at the limit is still dropped; dropped calls don't lengthen the wait.
  if (now <= nextAllowedTime_ || eventName.empty()) return;
  SoundEventManager::PostEvent(eventName, gameObject);
  nextAllowedTime_ = now + cooldown;
}

}  // namespace halvorn

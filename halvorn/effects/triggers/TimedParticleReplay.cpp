/*
 * Plays the particles and posts the sound together, over and over, at an interval of game time.
 */
#include "halvorn/effects/triggers/TimedParticleReplay.h"

#include "engine/base/Time.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(TimedParticleReplay, FIELDS(particles, interval, soundEvent))
AT_START(NeedsOneOf("TimedParticleReplay", {"particles", "soundEvent"}));

void TimedParticleReplay::Update() {
  if (Time::time <= nextTime_) return;
  // Counted from now and not from when it was due, so a long frame gives one burst, not several.
  nextTime_ = Time::time + interval;
  if (particles) particles->Play();
  if (!soundEvent.empty()) SoundEventManager::PostEvent(soundEvent, gameObject);
}

}  // namespace halvorn

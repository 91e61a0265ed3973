/*
 * Posts spawnSound on its own object in Awake and again at each wake, and stops the sounds there
 * on sleep.
 */
#include "halvorn/enemies/HummingPart.h"

#include "engine/audio/SoundEngine.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(HummingPart, FIELDS(spawnSound))

void HummingPart::OnSleep() { SoundEngine::StopAll(gameObject); }

void HummingPart::OnWake() { SoundEventManager::PostEvent(spawnSound, gameObject); }

}  // namespace halvorn

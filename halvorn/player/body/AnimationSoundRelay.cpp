/*
 * Turns calls about a jump or a landing into sound events, posted by name for the object it sits
 * on.
 */
#include "halvorn/player/body/AnimationSoundRelay.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(AnimationSoundRelay, FIELDS(jumpSound, landingSound),
         CALLS(PostLandingSound, PostSoundEvent, OnStart_Jump))

void AnimationSoundRelay::PostSoundEvent(const std::string& name) {
  SoundEventManager::PostEvent(name, gameObject);
}

}  // namespace halvorn

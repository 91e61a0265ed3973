/*
 * When a level starts, posts its ambience event and then has the music controller, if there is
 * one, play the level's music.
 */
#include "halvorn/level/LevelManager.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/AudioStateController.h"
#include "halvorn/platform/SoundEventManager.h"

namespace halvorn {

DESCRIBE(LevelManager, FIELDS(holdPlayerDuringBuild, musicEvent, ambienceEvent))

void LevelManager::Start() {
  SoundEventManager::PostEvent(ambienceEvent);
  if (const auto music = AudioStateController::Instance()) music->PlayLevelMusic();
}

}  // namespace halvorn

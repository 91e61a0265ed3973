#include "halvorn/run/LevelManager.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(LevelManager, FIELDS(holdPlayerDuringBuild, musicEvent, ambienceEvent))

void LevelManager::Start() {
  SoundEventManager::PostEvent(ambienceEvent);
  if (const auto music = AudioStateController::Instance()) music->PlayLevelMusic();
}

}  // namespace halvorn

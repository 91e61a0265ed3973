/*
 * Starts the sounds of a level and answers what state it is in. The queries read flags and tracker
 * lists that are kept on the instance; AbortLevel and FinishRun each set one of those flags.
 */
#include "halvorn/run/LevelManager.h"

#include "engine/scene/Describe.h"
#include "halvorn/level/modules/ModulePlacer.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(LevelManager,
         FIELDS(slotPrefab, categoryZeroPrefab, categoryOnePrefab, categoryThreePrefab,
                categoryTwoPrefab, holdPlayer, gameplayActive, musicEvent, ambienceEvent))

void LevelManager::Start() {
  SoundEventManager::PostEvent(ambienceEvent);
  if (const auto music = AudioStateController::Instance()) music->PlayLevelMusic();
}

bool LevelManager::CanAct() {
  const auto level = Instance();
  return level && !level->IsLevelOver() && level->gameplayActive;
}

bool LevelManager::IsBuilt() const { return built && !building; }
Vector3 LevelManager::AverageRoomPosition() const { return {}; }

float LevelManager::RemainingTrackedRatio() const {
  const int total = trackedTotalZero + trackedTotalOne;
  // Nothing to track counts as all remaining, which also avoids a division by zero. With totals of
  // 6 and 4 and 5 trackers left it is 0.5.
  return total ? float(kindZeroTrackers.size() + kindOneTrackers.size()) / total : 1;
}

void LevelManager::BeginLevel() {}
void LevelManager::AbortLevel() { levelCleared = true; }
void LevelManager::FinishRun() { runLost = true; }

}  // namespace halvorn

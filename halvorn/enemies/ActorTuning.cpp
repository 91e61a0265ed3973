#include "halvorn/enemies/ActorTuning.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/choice/ContentRollSettings.h"

namespace halvorn {

DESCRIBE(ActorTuning, FIELDS(reactionDelay, alertColor, showMarkers, markerPrefab))

float ActorTuning::ReactionDelay() {
  const auto tuning = Instance();
  return tuning ? tuning->reactionDelay / Haste() : 0;
}

float ActorTuning::Haste() {
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  return difficulty ? difficulty->speedFactor : 1;
}

}  // namespace halvorn

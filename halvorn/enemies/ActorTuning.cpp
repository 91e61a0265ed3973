#include "halvorn/enemies/ActorTuning.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(ActorTuning, FIELDS(reactionDelay, alertColor, showMarkers, markerPrefab))

float ActorTuning::ReactionDelay() {
  const auto tuning = Instance();
  return tuning ? tuning->reactionDelay : 0;
}

}  // namespace halvorn

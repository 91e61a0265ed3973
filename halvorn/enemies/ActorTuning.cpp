#include "halvorn/enemies/ActorTuning.h"

#include <algorithm>

#include "engine/scene/Describe.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(ActorTuning, FIELDS(reactionDelay, alertColor, showMarkers, markerPrefab))

float ActorTuning::ReactionDelay() {
  const auto tuning = Instance();
  return tuning ? tuning->reactionDelay / Haste() : 0;
}

static Ref<FloorDefinition> FloorHere() {
  const auto level = LevelManager::Instance();
  const auto choice = level ? level->levelChoice : nullptr;
  return choice ? choice->floorDefinition : nullptr;
}

/// Whether one of the first great machines waits here that he had never beaten before. As it falls
/// he is worn out: those that are left go on as they were.
static bool IsStillToBeLearned() {
  constexpr int kFirstOnes = 6;  // floors
  const auto inventory = RunInventory::Instance();
  const auto choice = LevelManager::Instance()->levelChoice;
  if (!inventory || !choice->leadFromPool || choice->floor > kFirstOnes || choice->entries.empty())
    return false;
  const std::string& machine = choice->entries.front().nameKey;
  const RunRecord* run = SaveManager::CurrentRun();
  return !inventory->ContainsId(machine) || (run && run->newestDiscovery.name == machine);
}

static float SkillHere() {
  constexpr float kLenient = 1.5f, kLeast = -0.7f;  // hits take half as much or so
  const auto floor = FloorHere();
  if (!floor) return 0;
  return IsStillToBeLearned() ? std::max(floor->skill - kLenient, kLeast) : floor->skill;
}

float ActorTuning::Haste() { return Pace() * FloorPace(); }

float ActorTuning::FloorPace() {
  constexpr float kSkilled = 0.5f;
  return 1 + kSkilled * Foresight();
}

float ActorTuning::Pace() {
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  return difficulty ? difficulty->speedFactor : 1;
}

float ActorTuning::Strength() {
  constexpr float kSkilled = 0.8f;
  return 1 + kSkilled * SkillHere();
}

float ActorTuning::MostHurt() {
  const auto floor = FloorHere();
  return floor && floor->mostHurt > 0 ? floor->mostHurt : Mathf::kInfinity;
}

float ActorTuning::Foresight() { return Mathf::Clamp01(SkillHere()); }

}  // namespace halvorn

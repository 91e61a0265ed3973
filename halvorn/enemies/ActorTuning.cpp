/*
 * Works out how fast, strong and foresighted machines are, from the chosen difficulty and the
 * skill of the current floor. The floor is reached through the level manager and its choice, and
 * its skill is lowered by a lenience before the other figures use it. Where there is no floor,
 * skill counts as 0 and the floor's factors become 1.
 */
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
  // A delay of 0.4 at a haste of 2 becomes 0.2 seconds.
  return tuning ? tuning->reactionDelay / Haste() : 0;
}

static Ref<FloorDefinition> FloorHere() {
  const auto level = LevelManager::Instance();
  const auto choice = level ? level->levelChoice : nullptr;
  return choice ? choice->floorDefinition : nullptr;
}

/// How much less all know where a great machine waits, until he beats it often. As it falls he is
/// worn out: those that are left go on as they were.
static float Lenience() {
  constexpr int kLessons = 4;  // times that he beats it
  // Not checked for null, so call this only once FloorHere has found a floor, as SkillHere does.
  const auto choice = LevelManager::Instance()->levelChoice;
  if (!RunInventory::Instance() || !choice->leadFromPool) return 0;
  const int left = std::max(kLessons - choice->timesBeaten, 0);
  // With a lenience of 0.4 and one win, 3 of 4 lessons are left, which gives 0.3; from the fourth
  // win on it is 0.
  return choice->floorDefinition->lenience * static_cast<float>(left) / kLessons;
}

static float SkillHere() {
  const auto floor = FloorHere();
  return floor ? floor->skill - Lenience() : 0;
}

float ActorTuning::Haste() { return Pace() * FloorPace(); }

float ActorTuning::FloorPace() {
  constexpr float kSkilled = 0.5f;
  // Foresight is held between 0 and 1, so this stays between 1 and 1.5.
  return 1 + kSkilled * Foresight();
}

float ActorTuning::Pace() {
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  return difficulty ? difficulty->speedFactor : 1;
}

float ActorTuning::Strength() { return StrengthFor(SkillHere()); }

float ActorTuning::StrengthFor(float skill) {
  constexpr float kSkilled = 0.8f;
  // The skill isn't clamped here: 2 gives 2.6.
  return 1 + kSkilled * skill;
}

float ActorTuning::MostHurt() {
  const auto floor = FloorHere();
  // A floor that sets 0 or less has no limit.
  return floor && floor->mostHurt > 0 ? floor->mostHurt : Mathf::kInfinity;
}

float ActorTuning::Foresight() { return Mathf::Clamp01(SkillHere()); }

}  // namespace halvorn

/*
 * Describes the settings that runs are rolled from and, once they are loaded, fills gaps among
 * their places. The pool and the two special places stand in for each other; if all three are
 * missing, they stay so.
 */
#include "halvorn/run/choice/ContentRollSettings.h"

#include "engine/base/Random.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RewardDefinition.h"

namespace halvorn {

RECORD(DifficultyLevel, name, label, damageFactor, rechargeFactor, hurtFactor, damagePerHit,
       pickupAmount, speedFactor, bonusChance, arrivalFactor)
DESCRIBE(ContentRollSettings,
         FIELDS(initialDiscoveries, difficulties, timeSpread, rewardStep, maxWeaponPicks,
                maxFirstItemPicks, maxSecondItemPicks, maxEntryBonus, seedList, laterFloor,
                singleChoiceFloor, floorDefinitions, firstContent, lastContent, contentPool))

/// No run could begin without a place for each of its floors.
void ContentRollSettings::OnLoaded() {
  // The pool comes first, since the next step takes its replacements from there. With only
  // lastContent set, the pool gets that one, and firstContent then takes it too.
  if (contentPool.empty()) {
    Resources::TellFault(*this, "contentPool", "It has no places in its contentPool");
    for (const Ref<RewardDefinition>& other : {firstContent, lastContent})
      if (other) contentPool.push_back(other);
  }
  for (const auto& [name, place] :
       {std::pair{"firstContent", &firstContent}, {"lastContent", &lastContent}})
    if (!*place && !contentPool.empty()) {
      Resources::TellFault(*this, name, Text("Without a ", name, " any place takes its turn"));
      *place = contentPool.front();
    }
}

// A timeSpread of 0.25 gives factors from 0.75 to 1.25.
float ContentRollSettings::RandomFactor() const {
  return Random::Range(1 - timeSpread, 1 + timeSpread);
}

}  // namespace halvorn

#include "halvorn/run/choice/ContentRollSettings.h"

#include "engine/base/Random.h"
#include "engine/scene/Describe.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RewardDefinition.h"

namespace halvorn {

RECORD(DifficultyLevel, name, label, damageFactor, rechargeFactor, hurtFactor, damagePerHit,
       pickupAmount, speedFactor, bonusChance, arrivalFactor)
DESCRIBE(ContentRollSettings,
         FIELDS(initialDiscoveries, difficulties, timeSpread, rewardStep, maxWeaponPicks,
                maxFirstItemPicks, maxSecondItemPicks, maxEntryBonus, seedList, laterFloor,
                singleChoiceFloor, floorDefinitions, firstContent, lastContent, contentPool))

float ContentRollSettings::RandomFactor() const {
  return Random::Range(1 - timeSpread, 1 + timeSpread);
}

}  // namespace halvorn

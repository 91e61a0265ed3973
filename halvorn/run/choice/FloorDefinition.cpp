/*
 * Works out the numbers of a deeper floor from a template floor. Both methods read this object's
 * own depth, which must be set first, and write over its fields. They start from the template's
 * values and not from earlier results, so a repeated call doesn't add up.
 */
#include "halvorn/run/choice/FloorDefinition.h"

#include <algorithm>

#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/level/ModuleIdentity.h"

namespace halvorn {

DESCRIBE(FloorDefinition,
         FIELDS(depth, leadFromPool, entryTarget, countA, countB, countC, countD, actorListB,
                actorListC, called, tripwires, crowd, escort, mostMachines, skill, skillGrowth,
                lenience, mostHurt, timeRate, longestFrom, baseReward, rewardSpread, rewardGrowth,
                entryBonusBase, weaponPicksBase, firstItemPicksBase, secondItemPicksBase,
                layoutParameters, planGrowth, isFinal, fixedContent, fixedWeapons, fixedItemsA,
                fixedItemsB, excludedModuleTags))

static int EntryBonusAt(int depth) {
  // Rises to 3 on floors 3 to 6, then falls: 2 on 7 to 9, 1 on 10 and 11.
  if (depth > 11) return 0;
  if (depth >= 10) return 1;
  if (depth >= 7) return 2;
  return std::min(depth, 3);
}

void FloorDefinition::ScaleFrom(const FloorDefinition& original) {
  countA = original.countA + 5 * depth;
  countB = static_cast<int>(original.countB + 2.5f * depth);
  countC = original.countC + 3 * depth;
  countD = original.countD + 2 * depth;
  entryBonusBase = EntryBonusAt(depth);
  weaponPicksBase = firstItemPicksBase = std::min(depth, 4);
  entryTarget = original.entryTarget + depth;
  // Past longestFrom the rate shrinks as entryTarget grows, so their product stays level: with 4
  // items, longestFrom 6 and depth 8 it is 10/12 of the template's. entryTarget must be set by
  // now.
  const int timed = original.entryTarget + std::min(depth, original.longestFrom);
  timeRate = original.timeRate * static_cast<float>(timed) / static_cast<float>(entryTarget);
  baseReward = original.baseReward + original.rewardGrowth * depth;
  skill = std::max(original.skill + original.skillGrowth * depth, 0.f);
}

void FloorDefinition::ScaleNested(const FloorDefinition& original) {
  const LayoutParameters& from = original.layoutParameters;
  // At a growth of 4, a rate of 1.25 turns 20 cells into 25; fractions are cut off.
  const float growth = original.planGrowth * static_cast<float>(depth);
  const auto grown = [&](int base, float rate) { return static_cast<int>(base + rate * growth); };
  layoutParameters.minCells = grown(from.minCells, 1);
  layoutParameters.maxCells = grown(from.maxCells, 1.25f);
  layoutParameters.height = grown(from.height, 1);
  layoutParameters.width = grown(from.width, 1.25f);
}

}  // namespace halvorn

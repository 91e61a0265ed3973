#pragma once

#include <string>
#include <vector>

#include "engine/scene/Object.h"
#include "halvorn/Engine.h"
#include "halvorn/level/layout/LayoutParameters.h"

namespace halvorn {

class ModuleIdentity;
class StatModifierDefinition;
class WeaponItem;

/// How large and how dangerous the levels of one floor are.
class FloorDefinition : public Asset {
 public:
  int depth = 1;  ///< counted from 1 over the whole run
  bool leadFromPool =
      false;            ///< the first item is one of the content's leads, in a room of its own
  int entryTarget = 4;  ///< world items

  // Actors of the four groups in the ItemRoster. The third count holds for the fourth group, too.
  int countA = 0, countB = 0, countC = 0;
  int countD = 0;  ///< only grows with the depth
  /// The second group, in place of the roster's: who is new on this floor, several times.
  std::vector<Ref<ModuleIdentity>> actorListB;
  /// The third one, in place of the roster's: those that guard things, or hold a spot of their own.
  std::vector<Ref<ModuleIdentity>> actorListC;
  /// Whom horns call, some of them several times; none for the roster's first group.
  std::vector<Ref<ModuleIdentity>> called;
  int tripwires = 0;       ///< across ways from room to room
  float crowd = 1;         ///< factor on all these counts
  float escort = 1;        ///< another one, where a great machine waits
  int mostMachines = 100;  ///< of the first three groups, as many as its rooms have places for
  float skill = 0;         ///< of machines: how soon, how far ahead and how hard they fire
  float skillGrowth = 0;   ///< of those that grow out of this one, with each floor
  /// How much less skill they have while he has never beaten its great machine.
  float lenience = 0;

  /// Share of his hit points that its machines take before he has a moment's rest; 0 for any.
  float mostHurt = 0;

  float timeRate = 1;      ///< of the time limit, which grows with the number of things to find
  int longestFrom = 100;   ///< the depth from which on it stays, of those that grow out of this one
  float baseReward = 50;   ///< of each objective
  float rewardSpread = 5;  ///< by which rewards differ, up and down
  float rewardGrowth = 0;  ///< of those that grow out of this one, with each floor

  int entryBonusBase = 1;  ///< pickups
  int weaponPicksBase = 1;
  int firstItemPicksBase = 1;   ///< gadgets that work by themselves
  int secondItemPicksBase = 1;  ///< gadgets to use

  LayoutParameters layoutParameters;
  float planGrowth = 1;  ///< of those that grow out of this one; 0 for plans as large on each floor

  bool isFinal = false;  ///< nothing comes after it: its result is told at once

  bool fixedContent = false;  ///< nothing is left to chance; the seed is one of a list
  std::vector<Ref<WeaponItem>> fixedWeapons;
  // Here the first ones are to be used, and the second ones work by themselves.
  std::vector<Ref<StatModifierDefinition>> fixedItemsA;  ///< as many as firstItemPicksBase
  std::vector<Ref<StatModifierDefinition>> fixedItemsB;  ///< as many as secondItemPicksBase

  std::vector<std::string> excludedModuleTags;  ///< rooms with one of these stay out

  /// Takes what grows with the depth from the template, for the depth of this one.
  void ScaleFrom(const FloorDefinition& original);
  void ScaleNested(const FloorDefinition& original);  ///< the same for its floor plan

  TYPE(FloorDefinition, Asset)
};

}  // namespace halvorn

#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/base/Tracked.h"
#include "halvorn/Engine.h"
#include "halvorn/level/layout/LayoutParameters.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/objectives/RunModifier.h"

namespace halvorn {

class ContentDefinition;
class FloorDefinition;
class ModuleIdentity;
class StatModifierDefinition;
class WeaponItem;
struct RunMapEntry;

/// A level that the player may choose on the map of his run, and what it will hold. All of it
/// follows from the seed.
struct ContentRoller : Tracked {
  int seed = 0;
  int floor = 1;
  Ref<FloorDefinition> floorDefinition;
  Ref<RewardDefinition> content;  ///< also the name of its scene
  bool leadFromPool = false;
  LayoutKind layoutKind = LayoutKind::Standard;
  std::vector<ContentEntry> entries;                 ///< the world items, in order
  int timesBeaten = 0;                               ///< the first of them, before this level
  std::vector<Ref<ContentDefinition>> offeredItems;  ///< weapons and gadgets on the stands
  int entryTarget = 0;
  std::array<int, 4> spawnCounts{};  ///< actors of each group in the ItemRoster
  int objectiveCount = 0;            ///< keys that an objective needs at least
  std::vector<Ref<WeaponItem>> fixedWeapons;
  std::vector<Ref<StatModifierDefinition>> fixedItemsA, fixedItemsB;
  float timeLimit = 0;  ///< seconds
  int weaponPicks = 0, firstItemPicks = 0, secondItemPicks = 0;
  int entryBonus = 0;                  ///< pickups
  std::vector<RunModifier> modifiers;  ///< at most three, the best paid first

  ContentRoller() = default;  ///< nothing rolled yet
  ContentRoller(int seed, int floor, Ref<FloorDefinition> floorDefinition,
                Ref<RewardDefinition> content);

  /// Offers what the map has offered there before; what it offers for the first time is noted.
  void KeepOffer(RunMapEntry& entry);
  /// A stand shows something else, and so an objective asks for that.
  void ReplaceOffer(Ref<ContentDefinition> item, Ref<ContentDefinition> other);
  /// Anew, from where the game's random sequence stands.
  void ReRollEntries();
  float BaseReward() const;
  int Earnings() const;  ///< what it pays with all objectives that are met
  /// Those that its objectives are about come on top of the rest.
  std::vector<Ref<ModuleIdentity>> MachinesAskedFor() const;
  int CountMachines() const;  ///< without guards
  int TotalPicks() const { return weaponPicks + firstItemPicks + secondItemPicks; }
  std::string ToString() const;

 private:
  void RollItems();
  void RollLayoutKind();
  ContentEntry RollFirstEntry() const;
  void RollTimeLimit();
  void RollModifiers();
  RunModifier Draw(Ref<RunModifierDefinition> definition, int from,
                   Ref<ContentDefinition> promised = {}) const;
  bool IsSetAlready(const RunModifier& modifier) const;
  void Set(RunModifier modifier);
};

}  // namespace halvorn

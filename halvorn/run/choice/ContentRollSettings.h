#pragma once

#include <string>
#include <vector>

#include "halvorn/core/SingletonAsset.h"

namespace halvorn {

class FloorDefinition;
class RewardDefinition;

/// How hard the game is.
struct DifficultyLevel {
  std::string name;
  std::string label;          ///< what it is like, in a few words
  float damageFactor = 1;     ///< of the player's hits
  float rechargeFactor = 1;   ///< of how fast weapons recover, and of how long gadgets take
  float hurtFactor = 1;       ///< of what hits take from the player
  float damagePerHit = 0;     ///< what any hit takes from the player; 0 leaves it to the hit
  float pickupAmount = 3;     ///< hit points that a pickup gives
  float speedFactor = 1;      ///< of machines that react and fire, and of items with tricks
  float bonusChance = 0.25f;  ///< 0 to 1; that a collected item leaves something
  float arrivalFactor = 1;    ///< of the time for which machines announce that they come
};

/// What runs are made of; `assets/settings/ContentRollSettings.asset`.
class ContentRollSettings : public SingletonAsset<ContentRollSettings> {
 public:
  std::vector<std::string> initialDiscoveries;  ///< what every player knows from the start
  std::vector<DifficultyLevel> difficulties;    ///< the easiest first

  float timeSpread = 0.25f;  ///< time limits differ by this part, up and down
  float rewardStep = 5;      ///< rewards are multiples of it

  // The most that one level offers.
  int maxWeaponPicks = 5;
  int maxFirstItemPicks = 4;   ///< gadgets that work by themselves
  int maxSecondItemPicks = 2;  ///< gadgets to use
  int maxEntryBonus = 4;       ///< pickups

  std::vector<int> seedList;                           ///< for floors with fixed content
  Ref<FloorDefinition> singleChoiceFloor;              ///< opens the first run of all
  std::vector<Ref<FloorDefinition>> floorDefinitions;  ///< of the first segment; six or more
  Ref<FloorDefinition> laterFloor;                     ///< all further ones grow out of this
  Ref<RewardDefinition> firstContent;                  ///< on the single choice floor
  Ref<RewardDefinition> lastContent;                   ///< at the end of every segment
  std::vector<Ref<RewardDefinition>> contentPool;      ///< everywhere else

  void OnLoaded() override;
  float RandomFactor() const;  ///< one draw, around 1 within timeSpread

  TYPE(ContentRollSettings, SingletonAsset<ContentRollSettings>)
};

}  // namespace halvorn

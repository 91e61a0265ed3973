#pragma once

#include <limits>
#include <string>
#include <vector>

#include "engine/base/Tracked.h"
#include "halvorn/Engine.h"

namespace halvorn {

class ContentDefinition;
struct DamageInfo;
enum class WeaponSlotKind : int;

/// An objective of a level: what it is about follows from its seed.
struct RunObjectiveEntry {
  std::string name;
  int seed = 0;
  std::string itemId{};  ///< that it asks for, whatever he holds by now; empty for none
  float reward = 0;      ///< coins, where it asks for an item
};

/// One level that the run map offers.
struct RunMapEntry {
  int seed = 0;
  std::string levelId;
  // What it was first offered with. Drawn anew it would be something else, as he owns more by then.
  std::vector<std::string> itemIds{};
  std::vector<RunObjectiveEntry> objectives{};
};

/// What the run map offers for one floor.
struct RunMapColumn {
  int selectedIndex = -1;  ///< the choice made in it; -1 for none yet
  std::vector<RunMapEntry> entries;
};

struct RunItemEntry {
  std::string itemId;
  float amount = 0;  ///< ammunition or charges left
};

/// One thing carried from level to level; empty for an empty place.
struct ContentIdEntry {
  std::string contentId;
  std::string detail;  ///< the place, as the number of its WeaponSlotKind

  static ContentIdEntry In(WeaponSlotKind place, const std::string& contentId);
  WeaponSlotKind Place() const;  ///< Unassigned for what is left aside
};

struct DiscoveryEntry {
  std::string name;
  int count = 0, secondCount = 0;
};

/// What the statistics screen draws. Times are seconds since the run began.
struct RunStatistics {
  struct HealthSample {
    float time = 0, value = 0;
  };
  std::vector<float> eventTimes;
  std::vector<HealthSample> healthSamples;
  float damageTaken = 0;
  int timerRestarts = 0;
  int currencyGained = 0;
  float elapsed = 0;
  std::string lastAttacker;  ///< who or what hurt him last, as players call it
  /// What to do about it, as its machine tells, or about whoever hurt him far more; may be empty.
  std::string advice;

  void AddToCounter(int currency) { currencyGained += currency; }
  void AddSample(float health) { healthSamples.push_back({elapsed, health}); }
  float AddAmount(const DamageInfo& damage);  ///< gives the sum
  void AddEventTime() { eventTimes.push_back(elapsed); }

 private:
  struct Foe {
    std::string name, advice;
    float taken = 0;  ///< hit points; old blows count less and less
  };
  void Remember(float amount);

  std::vector<Foe> foes_;  ///< not saved
};

/// What it takes to give the kit of this run back.
struct KitReceipt {
  std::string kit;                        ///< empty for none
  std::vector<RunItemEntry> items;        ///< all that he began with
  std::vector<RunItemEntry> itemsBefore;  ///< what he had without it
  std::string characterBefore;            ///< SaveData::lastCharacter
};

/// The run in progress. It is saved with the profile.
struct RunRecord {
  int floor = 1;                      ///< counted from 1 over the whole run
  std::vector<RunMapColumn> columns;  ///< of this segment; the last one is that of this floor
  std::vector<std::string> visitedLevelIds;
  std::vector<std::string> latestRooms;  ///< of the levels he has won, by name
  bool floorCaptionShown = false;
  bool extraFirstFloor = false;  ///< the first segment has 7 floors, not 6
  int lowestDifficulty = std::numeric_limits<int>::max();  ///< at which a floor was cleared
  int seed = 0;                                            ///< 1 to 9999; 0 until it is drawn
  float playTime = 0;                                      ///< seconds
  float startYaw = 0;        ///< degrees, at the start of the next level; 0 for the usual
  std::string definitionId;  ///< the character, by name
  bool loadoutSaved = false;
  std::vector<RunItemEntry> items;
  std::vector<RunItemEntry> itemsBefore;  ///< those that he came into his level with
  std::vector<ContentIdEntry> loadout;    ///< in his places or left aside, if loadoutSaved
  KitReceipt kitReceipt;                  ///< until his next level begins
  std::vector<std::string> kitsBought;    ///< by name, since his last level: he can return them
  float carriedValue = 10;
  int foundCurrency = 0;  ///< in this level; it lies there again when the level begins anew
  RunStatistics statistics;
  bool runOver = false;
  bool segmentComplete = false;
  DiscoveryEntry newestDiscovery;

  // A run is divided into segments of six floors, each with a map of its own.
  int SegmentLength() const { return floor <= FirstSegmentLength() ? FirstSegmentLength() : 6; }
  int SegmentStartFloor() const { return floor - IndexInSegment(); }
  int SegmentNumber() const;  ///< from 1; 0 when there is no floor yet
  int FloorInSegment() const { return IndexInSegment() + 1; }
  int IndexInSegment() const;

  /// Null when the map isn't drawn yet.
  RunMapColumn* CurrentFloorChoice() { return columns.empty() ? nullptr : &columns.back(); }
  /// Null while nothing is chosen.
  const RunMapEntry* CurrentEntry() const;
  bool HasSelectedLevel() const { return CurrentEntry() != nullptr; }

  bool HasEntryFor(Ref<ContentDefinition> item) const;
  /// What is left of an item, by its id; -1 for one that it doesn't have.
  float AmountLeft(std::string_view id) const;
  /// Sets what is left of an item, or adds to it; one that is used up is removed.
  void AddOrUpdateEntry(Ref<ContentDefinition> item, float amount, bool add = false);
  void RemoveEntry(Ref<ContentDefinition> item);

  void NewSeed();
  /// Its map leads on: neither the run nor its segment is over.
  bool GoesOn() const { return !runOver && !segmentComplete; }
  void BeginSegment();  ///< its map is to be drawn
  /// Takes back where a damaged record would lead to a floor or a choice that isn't there.
  void Clamp();
  std::string DescribeForLog() const;

 private:
  int FirstSegmentLength() const { return extraFirstFloor ? 7 : 6; }
};

}  // namespace halvorn

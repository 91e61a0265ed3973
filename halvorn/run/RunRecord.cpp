/*
 * Lists the fields of the run's records and keeps its items up to date. Items are matched by the
 * id of their definition, and AddOrUpdateEntry appends only when no entry has that id, so it never
 * makes a second one. Removal also reaches into the loadout, which refers to items by the same id.
 */
#include "halvorn/run/RunRecord.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/content/ContentDefinition.h"

namespace halvorn {

RECORD(RunMapEntry, seed, levelId)
RECORD(RunMapColumn, selectedIndex, entries)
RECORD(RunItemEntry, itemId, amount)
RECORD(ContentIdEntry, contentId, detail)
RECORD(DiscoveryEntry, name, count, secondCount)
RECORD(RunStatistics::HealthSample, time, value)
RECORD(RunStatistics, eventTimes, healthSamples, damageTaken, timerRestarts, currencyGained,
       elapsed)
RECORD(RunRecord, floor, columns, visitedLevelIds, floorCaptionShown, extraFirstFloor,
       lowestDifficulty, seed, playTime, startYaw, definitionId, loadoutSaved, items, loadout,
       carriedValue, statistics, runOver, segmentComplete, newestDiscovery)

void RunRecord::AddOrUpdateEntry(Ref<ContentDefinition> item, float amount, bool add) {
  if (!item) return;
  // A consumable set to nothing leaves the items and the loadout; other items may stay with an
  // amount of 0.
  if (amount <= 0 && item->IsConsumable()) return RemoveEntry(item);
  const std::string& id = item->Id();
  const auto entry = std::find_if(items.begin(), items.end(),
                                  [&](const RunItemEntry& entry) { return entry.itemId == id; });
  // With 3 stored, an amount of 2 makes 5 when it is added and 2 when it isn't.
  if (entry == items.end())
    items.push_back({id, amount});
  else
    entry->amount = add ? entry->amount + amount : amount;
}

void RunRecord::RemoveEntry(Ref<ContentDefinition> item) {
  if (!item) return Log::Error("There is no item to remove from the run");
  const std::string& id = item->Id();
  std::erase_if(items, [&](const RunItemEntry& entry) { return entry.itemId == id; });
  // Places are emptied, not erased, so the others keep their positions.
  for (ContentIdEntry& place : loadout)
    if (place.contentId == id) place = {};
}

}  // namespace halvorn

/*
 * Keeps the books of a run: its place on the map, its items and coins, and who has hurt the
 * player. Where a floor lies in its segment is worked out from the floor alone, and the chosen
 * level is looked up in the last column. Damage comes in through AddAmount, which names the
 * attacker and lets Remember weigh him against earlier ones. Clamp brings a record back into the
 * ranges that these lookups count on.
 */
#include "halvorn/platform/saves/RunRecord.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/Attacker.h"
#include "halvorn/core/DamageInfo.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/util/TextFormat.h"

namespace halvorn {

RECORD(RunObjectiveEntry, name, seed, itemId, reward)
RECORD(RunMapEntry, seed, levelId, itemIds, objectives)
RECORD(RunMapColumn, selectedIndex, entries)
RECORD(RunItemEntry, itemId, amount)
RECORD(KitReceipt, kit, items, itemsBefore, characterBefore)
RECORD(ContentIdEntry, contentId, detail)
RECORD(DiscoveryEntry, name, count, secondCount)
RECORD(RunStatistics::HealthSample, time, value)
RECORD(RunStatistics, eventTimes, healthSamples, damageTaken, timerRestarts, currencyGained,
       elapsed, lastAttacker, advice)
RECORD(RunRecord, floor, columns, visitedLevelIds, latestRooms, floorCaptionShown, extraFirstFloor,
       lowestDifficulty, seed, playTime, startYaw, definitionId, loadoutSaved, items, itemsBefore,
       loadout, kitReceipt, kitsBought, carriedValue, foundCurrency, statistics, runOver,
       segmentComplete, newestDiscovery)

/// Whoever ends it with a last graze may be the least to learn about.
void RunStatistics::Remember(float amount) {
  // Each blow first fades the older sums: one of 10 leaves them at about 37 percent. After 30 from
  // one foe, a graze of 1 from another leaves 27.1 against 1, so the advice is about the first. A
  // blow of 10 would leave 11.0 against 10, and the advice stays with the second.
  constexpr float kLife = 10, kFarMore = 2;  // hit points; times as much
  for (Foe& foe : foes_) foe.taken *= std::exp(-amount / kLife);
  auto last = std::ranges::find(foes_, lastAttacker, &Foe::name);
  if (last == foes_.end()) last = foes_.insert(last, {lastAttacker, advice});
  last->taken += amount;
  const Foe& worst = *std::ranges::max_element(foes_, {}, &Foe::taken);
  if (worst.taken > kFarMore * last->taken && !worst.advice.empty())
    advice = Format(Localizer::Translate("{0} hurt you most. {1}"), worst.name, worst.advice);
}

// lastAttacker and advice have to be set before Remember, which files the blow under that name and
// may then replace the advice, but not the name.
float RunStatistics::AddAmount(const DamageInfo& damage) {
  const auto [name, about] = Attacker::Of(damage);
  lastAttacker = name;  // nobody, if nobody can tell: whoever hit him before didn't end it
  advice = about;
  Remember(damage.amount);
  return damageTaken += damage.amount;
}

// The first segment is treated apart, as it may have 7 floors. With 6, floor 13 is 7 beyond it and
// gives 6 % 6 = 0, the start of a segment; with 7, floor 14 does.
int RunRecord::IndexInSegment() const {
  const int beyond = floor - FirstSegmentLength();
  return beyond <= 0 ? floor - 1 : (beyond - 1) % 6;
}

// After a first segment of 6, floor 12 gives 2 + 5 / 6 = 2 and floor 13 gives 2 + 6 / 6 = 3.
int RunRecord::SegmentNumber() const {
  if (floor <= 0) return 0;
  const int beyond = floor - FirstSegmentLength();
  return beyond <= 0 ? 1 : 2 + (beyond - 1) / 6;
}

const RunMapEntry* RunRecord::CurrentEntry() const {
  if (columns.empty()) return nullptr;
  const auto& [selected, entries] = columns.back();
  const bool isThere = selected >= 0 && selected < static_cast<int>(entries.size());
  return isThere ? &entries[selected] : nullptr;
}

ContentIdEntry ContentIdEntry::In(WeaponSlotKind place, const std::string& contentId) {
  return {contentId, Text(static_cast<int>(place))};
}

WeaponSlotKind ContentIdEntry::Place() const {
  return static_cast<WeaponSlotKind>(std::atoi(detail.c_str()));
}

bool RunRecord::HasEntryFor(Ref<ContentDefinition> item) const {
  return item && std::ranges::count(items, item->Id(), &RunItemEntry::itemId);
}

float RunRecord::AmountLeft(std::string_view id) const {
  const auto entry = std::ranges::find(items, id, &RunItemEntry::itemId);
  return entry == items.end() ? -1 : entry->amount;
}

void RunRecord::AddOrUpdateEntry(Ref<ContentDefinition> item, float amount, bool add) {
  if (!item) return;
  // An item that isn't consumable keeps its entry at 0, so HasEntryFor still finds it.
  if (amount <= 0 && item->IsConsumable()) return RemoveEntry(item);
  const std::string& id = item->Id();
  const auto entry = std::find_if(items.begin(), items.end(),
                                  [&](const RunItemEntry& entry) { return entry.itemId == id; });
  if (entry != items.end()) {
    entry->amount = add ? entry->amount + amount : amount;
    return;
  }
  Log::Info(Text("The run has a new item: ", id));
  items.push_back({id, amount});
}

// Places in the loadout are emptied, not erased, so the others keep their positions.
void RunRecord::RemoveEntry(Ref<ContentDefinition> item) {
  if (!item) return Log::Error("There is no item to remove from the run");
  const std::string& id = item->Id();
  Log::Info(Text("The run has lost an item: ", id));
  std::erase_if(items, [&](const RunItemEntry& entry) { return entry.itemId == id; });
  if (!itemsBefore.empty()) return;  // if he leaves his level, he has it again, in its place
  for (ContentIdEntry& place : loadout)
    if (place.contentId == id) place = {};
}

void RunRecord::NewSeed() {
  Random::InitState(Random::ClockSeed());
  seed = Random::Range(1, 10000);
}

void RunRecord::BeginSegment() {
  segmentComplete = false;
  visitedLevelIds.clear();
  columns.clear();
}

// The floor comes first, because FloorInSegment is worked out from it: floor 8 after a first
// segment of 6 is the second of its segment, so at most 2 columns stay. A negative gain is raised
// to 0, as std::clamp needs an upper bound that isn't below the lower one.
void RunRecord::Clamp() {
  constexpr int kMost = 100'000'000;  // nobody comes that far, and further ones have no map
  floor = std::clamp(floor, 1, kMost);
  seed = std::clamp(seed, -kMost, kMost);
  // He gives them back as he leaves his level, and would owe what he never had.
  foundCurrency = std::clamp(foundCurrency, 0, std::max(statistics.currencyGained, 0));
  // He would choose in the last column, whatever floor that is of.
  if (!segmentComplete && std::ssize(columns) > FloorInSegment()) columns.resize(FloorInSegment());
  for (auto& [selected, entries] : columns)
    if (selected >= std::ssize(entries)) selected = -1;
}

std::string RunRecord::DescribeForLog() const {
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  return Text("Floor ", floor, ", ", difficulty ? difficulty->name : "", ", ",
              TextFormat::FormatMinutesSeconds(playTime), ", items: ", items.size());
}

}  // namespace halvorn

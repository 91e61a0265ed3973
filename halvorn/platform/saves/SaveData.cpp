/*
 * Answers questions about a profile and changes it in memory; writing it to disk is left to its
 * owner. The marking methods add a name only when it isn't there yet, and tell the caller whether
 * it was new.
 */
#include "halvorn/platform/saves/SaveData.h"

#include <algorithm>
#include <utility>

#include "engine/base/Text.h"
#include "engine/scene/Describe.h"
#include "engine/services/Localization.h"

namespace halvorn {

RECORD(SaveData, savedAt, playTime, difficultyIndex, currency, discoveredNames, ownedNames,
       seenEncounterNames, lastCharacter, continueRequested, runInProgress, purchaseMade,
       introductionDone, currentRun)

constexpr std::int64_t kEarliestSave = 10000;  // before that nobody had a clock

bool SaveData::MarkDiscovered(const Object& object) {
  const auto known = std::find(discoveredNames.begin(), discoveredNames.end(), object.Name());
  if (known != discoveredNames.end()) return false;
  discoveredNames.push_back(object.Name());
  return true;
}

bool SaveData::HasSeen(std::string_view encounter) const {
  return std::ranges::count(seenEncounterNames, encounter) > 0;
}

bool SaveData::MarkSeen(std::string_view encounter) {
  if (HasSeen(encounter)) return false;
  seenEncounterNames.emplace_back(encounter);
  return true;
}

// The sum is set to 0 as it is read, so a second call takes nothing and returns false. With 30
// found and 20 left, currency ends at -10.
bool SaveData::LeaveLevel() {
  if (currentRun.runOver) return false;  // he keeps them
  const int found = std::exchange(currentRun.foundCurrency, 0);
  currency -= found;
  currentRun.statistics.currencyGained -= found;
  return found > 0;
}

std::string SaveData::LastSavedText() const {
  if (savedAt < kEarliestSave) return "Never saved";
  return Localization::DateText(savedAt);
}

// 7260 seconds are 121 minutes, shown as 2 h 1 min.
std::string SaveData::PlayTimeText() const {
  const int minutes = static_cast<int>(playTime / 60);
  return Text(minutes / 60, " h ", minutes % 60, " min");
}

}  // namespace halvorn

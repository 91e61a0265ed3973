/*
 * Reads and writes a profile's counts under one shared name. Loading is asynchronous, so the
 * counts are there only once the callback runs; saving goes to the current slot.
 */
#include "halvorn/run/StatisticsRecord.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/saves/SaveFiles.h"

namespace halvorn {

RECORD(StatisticsRecord, values)

constexpr const char* kName = "statistics";

void StatisticsRecord::Load(const Delegate<void(const StatisticsRecord*)>& callback) {
  SaveFiles::ReadSlotAsync<StatisticsRecord>(kName, callback);
}

void StatisticsRecord::Save() const { SaveFiles::WriteSlot(kName, *this, SaveFiles::CurrentSlot); }

}  // namespace halvorn

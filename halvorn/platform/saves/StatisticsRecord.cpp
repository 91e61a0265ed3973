/*
 * Reads and writes the counts of a profile through SaveFiles, both under one file name, so that
 * Load finds what Save wrote for the same slot.
 */
#include "halvorn/platform/saves/StatisticsRecord.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/saves/SaveFiles.h"

namespace halvorn {

RECORD(StatisticsRecord, values)

constexpr const char* kFileName = "statistics";

void StatisticsRecord::Load(int slot, const Delegate<void(const StatisticsRecord*)>& callback) {
  SaveFiles::ReadSlotAsync<StatisticsRecord>(kFileName, callback, slot);
}

void StatisticsRecord::Save(int slot) const { SaveFiles::WriteSlot(kFileName, *this, slot); }

}  // namespace halvorn

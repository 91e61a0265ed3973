#include "halvorn/platform/saves/StatisticsRecord.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/saves/SaveFiles.h"

namespace halvorn {

RECORD(StatisticsRecord, values)

constexpr const char* kName = "statistics";

void StatisticsRecord::Load(int slot, const Delegate<void(const StatisticsRecord*)>& callback) {
  SaveFiles::ReadSlotAsync<StatisticsRecord>(kName, callback, slot);
}

void StatisticsRecord::Save(int slot) const { SaveFiles::WriteSlot(kName, *this, slot); }

}  // namespace halvorn

#include "halvorn/run/RunInventory.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"

namespace halvorn {

DESCRIBE(RunInventory)

constexpr const char* kName = "collection";

RunStatistics* RunInventory::CurrentStatistics() {
  RunRecord* run = SaveManager::CurrentRun();
  return run ? &run->statistics : nullptr;
}

bool RunInventory::ContainsId(std::string_view) const { return true; }
void RunInventory::ReportBodyDestroyed(Ref<DormancySwitch>) {}
void RunInventory::CountTimerRestart() {}
void RunInventory::CountRunLost() {}
void RunInventory::CountRunWon() {}
void RunInventory::CountRoomEntered() {}
void RunInventory::CountDeviceShown() {}
void RunInventory::IncrementCounter(int) {}

void RunInventory::ResetRecord() { SaveFiles::DeleteSlotFile(kName); }

}  // namespace halvorn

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

void RunInventory::ResetRecord() { SaveFiles::DeleteSlotFile(kName); }

}  // namespace halvorn

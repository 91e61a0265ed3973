/*
 * Hands out the statistics of the current run, or null when there is no run, and deletes the slot
 * file of the collection.
 */
#include "halvorn/level/RunInventory.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/SaveFiles.h"
#include "halvorn/platform/SaveManager.h"

namespace halvorn {

DESCRIBE(RunInventory)

constexpr const char* kName = "collection";

RunStatistics* RunInventory::CurrentStatistics() {
  RunRecord* run = SaveManager::CurrentRun();
  return run ? &run->statistics : nullptr;
}

void RunInventory::ResetRecord() { SaveFiles::DeleteSlotFile(kName); }

}  // namespace halvorn

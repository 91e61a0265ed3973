#include "halvorn/platform/saves/SaveFiles.h"

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SaveFiles)

void SaveFiles::Awake() {
  SingletonBehaviour::Awake();
  BackgroundWorker::Create();
  service_ = PlatformService::Create();
  Log::Info(Text("Records are stored in ", Platform().BasePath()));
}

const std::shared_ptr<PlatformService>& SaveFiles::Service() {
  if (!*service_) throw MissingReference("There is no SaveFiles yet");
  return *service_;
}

std::string SaveFiles::InSlot(const std::string& name, int slot) {
  return FileStorage::SlotFileName(slot < 0 ? *CurrentSlot : slot) + name;
}

void SaveFiles::Delete(const std::string& name) {
  BackgroundWorker::FinishWrites();
  Platform().Delete(name + kExtension);
}

}  // namespace halvorn

/*
 * Passes records between the game and the platform's storage. Awake must run first, as it creates
 * the worker that queues reads and writes and the service that carries them out; until then
 * Service throws. A failed write reaches the player as a notice and goes on as an exception.
 */
#include "halvorn/platform/saves/SaveFiles.h"

#include <utility>

#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/saves/SaveNotices.h"

namespace halvorn {

DESCRIBE(SaveFiles)

constexpr std::string_view kNotSaved = "Your progress could not be saved. Is the disk full?";
constexpr std::string_view kNothingSaved =
    "Nothing will be saved this time. Is the game open twice?";

void SaveFiles::Awake() {
  SingletonBehaviour::Awake();
  BackgroundWorker::Create();
  service_ = PlatformService::Create();
  Log::Info(Text("Records are stored in ", Platform().BasePath(),
                 Application::forgetsData ? " until the game ends" : ""));
  if (Application::forgetsData) SaveNotices::Add(kNothingSaved);
}

void SaveFiles::Write(PlatformService& service, const std::string& file, const Kind& kind,
                      const void* record) {
  static Static<bool> failed;  // told once until it works again; only the writing thread asks
  try {
    service.Write(file, ToJson(kind, record).ToText());
    failed = false;
  } catch (...) {
    // The exchange sets the flag and gives its former value, so of several failures in a row only
    // the first adds a notice.
    if (!std::exchange(*failed, true)) SaveNotices::Add(kNotSaved);
    throw;  // to the log
  }
}

const std::shared_ptr<PlatformService>& SaveFiles::Service() {
  if (!*service_) throw MissingReference("There is no SaveFiles yet");
  return *service_;
}

std::string SaveFiles::InSlot(const std::string& name, int slot) {
  return FileStorage::SlotFileName(slot < 0 ? *CurrentSlot : slot) + name;
}

bool SaveFiles::IsStored(int slot) {
  BackgroundWorker::FinishWrites();
  if (!BackgroundWorker::HasFailedWrites(FileStorage::SlotFileName(slot))) return true;
  SaveNotices::Add(kNotSaved);
  return false;
}

void SaveFiles::Delete(const std::string& name) {
  // A write that is still waiting would otherwise bring the file back after it is deleted.
  BackgroundWorker::FinishWrites();
  Platform().Delete(name + kExtension);
}

}  // namespace halvorn

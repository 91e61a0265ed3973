/*
 * Gives the common behaviour of a store, which a store's own class may override: records in the
 * storage folder, folders for other files, waiting, and joysticks. Write, Read and Delete join
 * BasePath and the name, so a store that overrides BasePath moves all its records with it.
 */
#include "halvorn/platform/store/PlatformService.h"

#include <cstdlib>

#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/input/InputKit.h"
#include "engine/services/Browser.h"
#include "halvorn/platform/input/PlatformInput.h"
#include "halvorn/platform/saves/FileStorage.h"
#include "halvorn/platform/store/SteamService.h"

namespace halvorn {

// Asked for once and kept, so later calls from any thread only read a constant string.
PlatformService::PlatformService() : basePath_(FileStorage::StorageFolder()) {}

std::shared_ptr<PlatformService> PlatformService::Create() {
  return std::make_shared<SteamService>();
}

void PlatformService::Write(const std::string& name, const std::string& content) {
  // Nothing is put between the two, so the base path must bring its own slash at the end.
  FileStorage::WriteTextAtomic(BasePath() + name, content);
}

bool PlatformService::Read(const std::string& name, const Kind& kind, void* record) {
  return FileStorage::ReadRecord(BasePath() + name, kind, record);
}

void PlatformService::Delete(const std::string& name) { FileStorage::Delete(BasePath() + name); }

std::string PlatformService::AddOnPath() const {
  return Text(Application::dataPath(), "/add-ons/");
}
std::string PlatformService::ValuesPath() const {
  return Text(Application::persistentDataPath(), "/values/");
}
std::string PlatformService::ReportsPath() const {
  return Text(Application::persistentDataPath(), "/reports/");
}

Routine PlatformService::WaitOneFrame() { co_await NextFrame(); }
/// What was read stays until the game ends, so there is only the frame to wait for.
Routine PlatformService::UnloadUnusedAssets() { co_await NextFrame(); }

bool PlatformService::IsAnyControllerConnected() const {
  return PlatformInput::AnyControllerConnected();
}

void PlatformService::AssignLastJoystick(Delegate<void(bool)> done) {
  const Ref<Controller> last = InputKit::Player()->LastActiveController();
  // If something other than a joystick was used last, or nothing at all, the assignment stays as
  // it was. The callback gets true in that case too.
  if (last && last->kind == ControllerKind::Joystick) PlatformInput::AssignJoystick(last, 0);
  if (done.IsAlive()) done(true);
}

void PlatformService::OpenUrl(const std::string& address) {
  // A page that can't be opened is only logged, so callers needn't catch anything.
  try {
    OpenInBrowser(address);
  } catch (const std::exception& error) {
    Log::Error(error.what());
  }
}

std::string PlatformService::CultureName() {
  const char* name = std::getenv("LANG");
  // A LANG that is set but empty counts as missing.
  return name && *name ? name : "en_US.UTF-8";
}

}  // namespace halvorn

#include "halvorn/platform/store/PlatformService.h"

#include <cstdlib>

#include "engine/base/Log.h"
#include "engine/services/Browser.h"
#include "halvorn/platform/saves/FileStorage.h"
#include "halvorn/platform/store/SteamService.h"

namespace halvorn {

PlatformService::PlatformService() : basePath_(FileStorage::StorageFolder()) {}

std::shared_ptr<PlatformService> PlatformService::Create() {
  return std::make_shared<SteamService>();
}

void PlatformService::Write(const std::string& name, const std::string& content) {
  FileStorage::WriteTextAtomic(BasePath() + name, content);
}

bool PlatformService::Read(const std::string& name, const Kind& kind, void* record) {
  return FileStorage::ReadRecord(BasePath() + name, kind, record);
}

void PlatformService::Delete(const std::string& name) { FileStorage::Delete(BasePath() + name); }

void PlatformService::OpenUrl(const std::string& address) {
  try {
    OpenInBrowser(address);
  } catch (const std::exception& error) {
    Log::Error(error.what());
  }
}

std::string PlatformService::CultureName() {
  const char* name = std::getenv("LANG");
  return name && *name ? name : "en_US.UTF-8";
}

}  // namespace halvorn

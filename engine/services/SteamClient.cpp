#include "engine/services/SteamClient.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>
#include <vector>

#include "engine/base/Application.h"
#include "engine/scene/Json.h"
#include "engine/services/File.h"

namespace engine {
namespace {

std::string Path() { return Application::persistentDataPath() + "/achievements.json"; }

std::vector<std::string> ReadAchievements() {
  try {
    if (const auto text = File::Read(Path())) return FromJsonText<std::vector<std::string>>(*text);
  } catch (const JsonError& error) {
    Log::Error(Text("The achievements can't be read: ", error.what(), "; the file is now ",
                    File::SetAside(Path())));
  }
  return {};
}

}  // namespace

void SteamClient::Init(std::uint32_t) {
  throw std::runtime_error("There is no client of the shop on this machine");
}

std::string SteamClient::Name() {
  const char* name = std::getenv("USER");
  return name && *name ? name : "Player";
}

bool SteamClient::IsAchieved(std::string_view achievement) {
  const std::vector<std::string> all = ReadAchievements();
  return std::find(all.begin(), all.end(), achievement) != all.end();
}

void SteamClient::Achieve(std::string_view achievement) {
  std::vector<std::string> all = ReadAchievements();
  if (std::find(all.begin(), all.end(), achievement) != all.end()) return;
  all.emplace_back(achievement);
  File::Write(Path(), ToJsonText(all));
}

}  // namespace engine

/*
 * Takes the place of the shop's client: starting it throws, and achievements live in a JSON file
 * in the user's folder. The file is read anew for each question and written whole for each new
 * achievement, so nothing is held in memory between calls.
 */
#include "engine/services/SteamClient.h"

#include <cstdlib>
#include <functional>
#include <map>
#include <stdexcept>

#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/scene/Json.h"

namespace engine {
namespace {

std::string Path() { return Application::persistentDataPath() + "/achievements.json"; }

using Achievements = std::map<std::string, bool, std::less<>>;

// Text that isn't valid JSON is handed to File::SetAside and counts as no achievements. A
// FileError passes through to the callers, which log it.
Achievements ReadAchievements() {
  try {
    if (const auto text = File::Read(Path())) return FromJsonText<Achievements>(*text);
  } catch (const JsonError& error) {
    File::SetAside(Path(), error.what());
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
  try {
    // Being listed is what counts; the value beside the name isn't looked at.
    return ReadAchievements().contains(achievement);
  } catch (const FileError& error) {
    Log::Error(error.what());
    return false;
  }
}

void SteamClient::Achieve(std::string_view achievement) {
  try {
    Achievements all = ReadAchievements();
    // An achievement that is already there changes nothing, so the file isn't written again.
    if (!all.emplace(achievement, true).second) return;
    File::Write(Path(), ToJsonText(all));
  } catch (const FileError& error) {
    Log::Error(error.what());
  }
}

}  // namespace engine

#include "engine/base/Application.h"

#include <cstdlib>
#include <filesystem>
#include <stdexcept>

#include "engine/base/AtStart.h"
#include "engine/base/Static.h"

namespace engine {
namespace {

/// Beside the program; where it was built there is a link.
std::string FindAssets() {
  std::error_code none;
  const auto program = std::filesystem::read_symlink("/proc/self/exe", none).parent_path();
  return std::filesystem::weakly_canonical(program / "assets", none);
}

std::string dataFolder = FindAssets();
std::string persistentFolder;

// A folder for a game that was given none; it lives as long as that game.
std::string scratchFolder;

const std::string& ScratchFolder() {
  if (!scratchFolder.empty()) return scratchFolder;
  std::error_code missing;  // TMPDIR may lead nowhere
  const auto usual = std::filesystem::temp_directory_path(missing);
  std::string path = (missing ? std::filesystem::path("/tmp") : usual) / "game-XXXXXX";
  if (!mkdtemp(path.data())) throw std::runtime_error("No temporary folder can be made: " + path);
  return scratchFolder = path;
}

void DropScratchFolder() {
  std::error_code ignored;
  if (!scratchFolder.empty()) std::filesystem::remove_all(scratchFolder, ignored);
  scratchFolder.clear();
}

AT_START(EnrolStatic(nullptr, [](void*) { DropScratchFolder(); }));
AT_START(std::atexit(&DropScratchFolder));

struct Ending {
  bool isAskedFor = false;
  int exitCode = 0;
};
Static<Ending> ending;

}  // namespace

bool Application::forgetsData = false;

const std::string& Application::dataPath() { return dataFolder; }
void Application::SetDataPath(std::string folder) { dataFolder = std::move(folder); }

const std::string& Application::persistentDataPath() {
  return persistentFolder.empty() ? ScratchFolder() : persistentFolder;
}
void Application::SetPersistentDataPath(std::string folder) {
  persistentFolder = std::move(folder);
}

void Application::Quit(int exitCode) { ending = {true, exitCode}; }
bool Application::IsQuitting() { return ending->isAskedFor; }
int Application::ExitCode() { return ending->exitCode; }

}  // namespace engine

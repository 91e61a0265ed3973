#include "engine/base/Application.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string_view>
#include <utility>

#include "engine/base/AtStart.h"
#include "engine/base/Static.h"
#include "engine/base/Text.h"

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

// A folder for a game that was given none; it lives as long as that game, which holds it locked.
constexpr std::string_view kScratchName = "game-data-";
std::string scratchFolder;
int scratchLock = -1;

/// -1 when it is gone or somebody holds it.
int LockFolder(const std::string& path) {
  const int lock = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
  const bool isHeld = lock >= 0 && flock(lock, LOCK_EX | LOCK_NB) == 0 &&
                      std::filesystem::exists(path);  // nobody has dropped it meanwhile
  if (!isHeld && lock >= 0) close(lock);
  return isHeld ? lock : -1;
}

void Drop(const std::string& path, int lock) {
  std::error_code ignored;
  std::filesystem::remove_all(path, ignored);
  close(lock);
}

/// A game that was ended by force couldn't drop its own.
void DropLeftFolders(const std::filesystem::path& parent) {
  std::error_code error;
  for (std::filesystem::directory_iterator at(parent, error), end; !error && at != end;
       at.increment(error)) {
    if (!at->path().filename().string().starts_with(kScratchName)) continue;
    if (const int lock = LockFolder(at->path()); lock >= 0) Drop(at->path(), lock);
  }
}

const std::string& ScratchFolder() {
  if (!scratchFolder.empty()) return scratchFolder;
  std::error_code missing;  // TMPDIR may lead nowhere
  auto parent = std::filesystem::temp_directory_path(missing);
  if (missing) parent = "/tmp";
  DropLeftFolders(parent);
  // Another game may take one that isn't locked yet for one that was left.
  for (int tries = 0; scratchLock < 0 && tries < 5; ++tries) {
    scratchFolder = parent / Text(kScratchName, "XXXXXX");
    if (!mkdtemp(scratchFolder.data()))
      throw std::runtime_error("No temporary folder can be made: " +
                               std::exchange(scratchFolder, {}));
    scratchLock = LockFolder(scratchFolder);
  }
  return scratchFolder;
}

void DropScratchFolder() {
  if (!scratchFolder.empty()) Drop(scratchFolder, std::exchange(scratchLock, -1));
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

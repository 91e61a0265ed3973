#include "launcher/DataFolder.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <thread>

#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/base/Text.h"

using namespace engine;
namespace fs = std::filesystem;

namespace {

/// As the desktop's rules have it; without HOME, as started by some services, the system knows.
fs::path UserFolder() {
  if (const char* data = std::getenv("XDG_DATA_HOME"); data && *data) return data;
  const char* home = std::getenv("HOME");
  if (!home || !*home) {
    const passwd* user = getpwuid(getuid());
    home = user ? user->pw_dir : ".";
  }
  return fs::path(home) / ".local/share";
}

/// Why something in it can't be read or written; empty when all can.
std::string FindFault(const fs::path& folder) {
  const auto faultOf = [](const fs::path& path) {
    const int need = fs::is_directory(path) ? R_OK | W_OK | X_OK : R_OK | W_OK;
    return access(path.c_str(), need) ? Text(path.string(), ": ", std::strerror(errno)) : "";
  };
  std::error_code error;
  fs::create_directories(folder, error);
  std::string fault = faultOf(folder);
  constexpr auto kOptions = fs::directory_options::skip_permission_denied;
  for (fs::recursive_directory_iterator at(folder, kOptions, error), end;
       fault.empty() && !error && at != end; at.increment(error))
    if (fs::exists(at->path(), error)) fault = faultOf(at->path());
  return fault;
}

/// Takes it for this game alone. Whoever starts it again right after closing it waits for the old
/// one, which may still save.
bool Lock(const fs::path& folder) {
  using namespace std::chrono_literals;
  const int lock = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  for (int tries = 0; flock(lock, LOCK_EX | LOCK_NB) && errno == EWOULDBLOCK; ++tries) {
    if (tries == 50) return false;
    std::this_thread::sleep_for(100ms);
  }
  return true;
}

/// Half of a record, as a full disk leaves it, would be taken for a damaged one.
void Skip(const fs::path& copy, std::error_code& fault) {
  Log::Warning(Text("Not copied: ", copy.filename().string(), ": ", fault.message()));
  fs::remove(copy, fault);
  fault.clear();
}

/// What can be read of it, for this game alone. Records, or their folders, may be links to where
/// somebody keeps them together.
void PlayOnCopy(const fs::path& folder) {
  Application::forgetsData = true;
  constexpr int kDeepest = 2;  // folders down to a record; links may lead to a whole disk
  constexpr auto kOptions = fs::directory_options::follow_directory_symlink |
                            fs::directory_options::skip_permission_denied;
  std::error_code error;
  const fs::path copy = Application::persistentDataPath();
  for (fs::recursive_directory_iterator at(folder, kOptions, error), end; !error && at != end;
       at.increment(error)) {
    std::error_code ignored;
    const fs::path target = copy / at->path().lexically_relative(folder);
    if (at.depth() == kDeepest) at.disable_recursion_pending();
    if (at->is_directory(ignored))
      fs::create_directories(target, ignored);
    else if (!fs::copy_file(at->path(), target, error))
      Skip(target, error);
  }
}

}  // namespace

void OpenDataFolder(const std::string& wish, const std::string& name) {
  const fs::path folder = fs::absolute(wish.empty() ? UserFolder() / name : fs::path(wish));
  std::string fault = FindFault(folder);
  if (fault.empty() && !Lock(folder)) fault = Text("another game is using ", folder.string());
  if (fault.empty()) {
    Application::SetPersistentDataPath(folder);
    return;
  }
  Log::Warning(Text("Nothing will be saved this time: ", fault));
  PlayOnCopy(folder);
}

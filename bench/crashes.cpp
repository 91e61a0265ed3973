// Kills a game that saves its profile without pause, and looks what is left. See README.md.
#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <filesystem>
#include <random>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"

namespace halvorn {
namespace {

constexpr int kCrashes = 300;
constexpr int kLongestLife = 200000;  // microseconds from the first save on; one takes some 20000

/// What the killed process had told before.
struct Progress {
  std::atomic<int> begun = 0, stored = 0;
};

/// A profile that shows whether it is whole and of one piece.
void Fill(SaveData& profile, int number) {
  profile.currency = number;
  profile.discoveredNames.assign(number * 37 % 5000, Text("found in ", number));
}
bool IsWhole(const SaveData& profile) {
  SaveData expected;
  Fill(expected, profile.currency);
  return profile.discoveredNames == expected.discoveredNames;
}

struct Game {
  World world;
  LogCapture log;
  Ref<SaveFiles> files = world.Create<SaveFiles>();
  Ref<SaveManager> saves = world.Create<SaveManager>();
};

[[noreturn]] void SaveForEver(Progress& progress) {
  Game game;
  for (;;) {
    Fill(game.saves->profile, game.saves->profile.currency + 1);
    progress.begun = game.saves->profile.currency;
    game.saves->WriteProfile();
    BackgroundWorker::FinishWrites();
    progress.stored = game.saves->profile.currency;
    game.log.Clear();
  }
}

using Dice = std::mt19937;

/// Cuts one of the profile's files or writes nonsense into it. False when it isn't there.
bool Damage(Dice& dice) {
  constexpr const char* kEndings[] = {"", ".old", ".next"};
  const std::string path = Text(FileStorage::StorageFolder(), FileStorage::SlotFileName(0),
                                "profile.json", kEndings[dice() % 3]);
  std::string content = File::Read(path).value_or("");
  if (content.empty()) return false;
  const std::size_t place = dice() % content.size();
  if (dice() % 2)
    content.resize(place);
  else
    content.replace(place, 16, 16, '\x07');
  File::Write(path, content);
  return true;
}

/// Starts, kills, damages, looks. Gives what is wrong, or nothing.
std::string Crash(Progress& progress, Dice& dice, int& damages) {
  const int start = progress.stored;
  const pid_t game = fork();
  if (game == 0) SaveForEver(progress);
  while (progress.begun == start) usleep(100);
  usleep(dice() % kLongestLife);
  kill(game, SIGKILL);
  waitpid(game, nullptr, 0);

  // One at a time: a save makes good for the last one.
  const bool wasSaved = progress.stored > start;
  const bool isDamaged = wasSaved && dice() % 2 && Damage(dice);
  damages += isDamaged;
  const SaveData found = Game().saves->profile;
  const int oldest = progress.stored - isDamaged;
  const std::string numbers = Text("found ", found.currency, ", stored ", int(progress.stored),
                                   ", begun ", int(progress.begun));
  if (!IsWhole(found)) return "A mixed profile: " + numbers;
  if (found.currency < oldest || found.currency > progress.begun) return "Lost: " + numbers;
  progress.begun = progress.stored = found.currency;
  return {};
}

int Run() {
  std::string folder = std::filesystem::temp_directory_path() / "crashes-XXXXXX";
  if (!mkdtemp(folder.data())) throw FileError("No temporary folder can be made");
  Application::SetPersistentDataPath(folder);
  void* shared =
      mmap(nullptr, sizeof(Progress), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  auto& progress = *new (shared) Progress;
  Dice dice(std::random_device{}());

  int damages = 0;
  for (int crash = 1; crash <= kCrashes; ++crash) {
    const std::string fault = Crash(progress, dice, damages);
    if (fault.empty()) continue;
    std::printf("Crash %d: %s. See %s\n", crash, fault.c_str(), folder.c_str());
    return 1;
  }
  std::printf("%d crashes, %d damaged files, %d profiles saved, none lost\n", kCrashes, damages,
              int(progress.stored));
  std::filesystem::remove_all(folder);
  return 0;
}

}  // namespace
}  // namespace halvorn

int main() { return halvorn::Run(); }

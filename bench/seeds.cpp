// Builds a thousand levels in a row, as a player who never leaves the game would. See README.md.
#include <malloc.h>

#include <algorithm>
#include <cstdio>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "tests/halvorn/Run.h"

namespace halvorn {
namespace {

constexpr int kLevels = 1000;
constexpr int kWarmUp = 100;       ///< by then everything that is kept has been read
constexpr double kGrowth = 3;      ///< megabytes beyond the most that was needed until then
constexpr int kMostFrames = 5000;  ///< that a level may take

double UsedMegabytes() { return static_cast<double>(mallinfo2().uordblks) / 1e6; }

struct Game {
  World world;
  LogCapture log;
  std::string fault;

  Game() {
    BeginRun();
    world.Run(2);
  }

  /// Lets frames pass until something holds.
  template <class Condition>
  void Await(const std::string& what, Condition holds) {
    for (int frame = 0; frame < kMostFrames && fault.empty(); ++frame) {
      if (holds()) return;
      world.Step();
    }
    if (fault.empty()) fault = "Never came to: " + what;
  }

  void BuildLevel(int seed) {
    RunMapManager& map = *RunMapManager::Instance();
    const auto settings = ContentRollSettings::Instance();
    const int floor = 1 + seed % 12;  // those beyond the sixth are made up as one gets there
    const auto definition = floor <= 6 ? settings->floorDefinitions.at(floor - 1)
                                       : map.MakeFloorDefinition(floor, seed % 2);
    const auto& contents = settings->contentPool;
    SaveManager::CurrentRun()->floor = floor;
    ContentRoller choice(seed, floor, definition, contents.at(seed % contents.size()));

    map.LoadLevelForChoice(&choice);
    Await("the level stands", [] { return LevelManager::Instance()->IsBuilt(); });
    map.UnloadBaseScene();
    Await("the next one may come",
          [&] { return map.baseScene && !LevelManager::Instance()->HasBegun(); });
    map.LoadLevelForChoice({});
    world.Run(0.5f);

    for (const LogLine& line : log.Lines())
      if (line.level == LogLevel::Error) fault = line.text;
    log.Clear();
  }
};

int Run() {
  Game game;
  double most = 0;
  for (int seed = 1; seed <= kLevels; ++seed) {
    game.BuildLevel(seed);
    const double used = UsedMegabytes();
    if (seed <= kWarmUp) most = std::max(most, used);
    if (seed % 100 == 0) std::printf("%d levels, %.1f MB\n", seed, used);
    if (used > most + kGrowth) game.fault = Text("It grew to ", used, " MB");
    if (game.fault.empty()) continue;
    std::printf("Level %d: %s\n", seed, game.fault.c_str());
    return 1;
  }
  return 0;
}

}  // namespace
}  // namespace halvorn

int main() { return halvorn::Run(); }

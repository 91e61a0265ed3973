// What a large level costs while it is built and while it is played, drawing aside. It has to stand
// within a second of processor time, no frame of which may take over 20 ms. A frame with
// a hundred machines costs at most 2 ms, however many rooms there are.

#include <benchmark/benchmark.h>

#include <chrono>

#include "engine/World.h"
#include "engine/scene/Resources.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/level/rooms/LookAtDirector.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/run/ContentRoller.h"
#include "halvorn/run/FloorDefinition.h"
#include "halvorn/run/LevelManager.h"
#include "halvorn/world/spots/SpawnPoints.h"

namespace halvorn {
namespace {

/// A level of the last floor of a run's first part, or of the first.
struct Level {
  ContentRoller choice;
  Ref<LevelManager> manager;
  double longestFrame = 0;  ///< milliseconds, while it was built

  Level(World& world, int seed, const char* floor)
      : choice(seed, 1, Resources::Load<FloorDefinition>(floor),
               Resources::Load<RewardDefinition>("levels/kiln")),
        manager(world.Spawn("levels/level-manager")->GetComponent<LevelManager>()) {
    manager->levelChoice = &choice;
    manager->BeginLevel();
    while (!manager->built) {
      const auto begin = std::chrono::steady_clock::now();
      world.Step();
      const std::chrono::duration<double, std::milli> time =
          std::chrono::steady_clock::now() - begin;
      longestFrame = std::max(longestFrame, time.count());
    }
  }
  ~Level() { Object::DestroyImmediate(manager->gameObject); }
};

void Prepare(World& world) {
  world.Create<LookAtDirector>();
  world.Spawn("levels/roster");
}

void BuildALargeLevel(benchmark::State& state) {
  World world;
  Prepare(world);
  Level(world, 1, "levels/large");  // reads what is on the disk
  double longest = 0;
  int seed = 1;
  for (auto _ : state) {
    const Level level(world, ++seed, "levels/large");
    longest = std::max(longest, level.longestFrame);
  }
  state.counters["longest frame, ms"] = longest;
}
BENCHMARK(BuildALargeLevel)->Unit(benchmark::kMillisecond);

/// A player among a hundred machines.
void PlayALevel(benchmark::State& state, const char* floor) {
  World world;
  SceneManager::LoadSceneNow("start");
  Prepare(world);
  const Level built(world, 3, floor);
  const auto level = built.manager;
  std::vector<Ref<ActorSpawnPoint>> spots;
  for (const Room& room : Alive(level->levelRooms))
    spots.insert(spots.end(), room.actorSpawnPoints.begin(), room.actorSpawnPoints.end());
  world.Spawn("player/player", spots[0]->transform->Position());
  for (int i = 1; i <= 100; ++i)
    world.Spawn("range/dome", spots[i % spots.size()]->transform->Position());
  level->gameplayActive = level->timeRunning = true;
  world.Run(1);
  for (auto _ : state) world.Step();
  state.counters["rooms"] = static_cast<double>(level->levelRooms.size());
}
BENCHMARK_CAPTURE(PlayALevel, Small, "levels/floor-1")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(PlayALevel, Large, "levels/large")->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();

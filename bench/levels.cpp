// What a large level costs while it is built and while it is played, drawing aside. It has to stand
// within a second of processor time, no frame of which may take over 20 ms. A frame with
// a hundred machines costs at most 2 ms, however many rooms there are.

#include <benchmark/benchmark.h>

#include <chrono>

#include "engine/World.h"
#include "engine/scene/Resources.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/developer/LevelPreview.h"
#include "halvorn/level/modules/ModulePlacer.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/run/FloorDefinition.h"
#include "halvorn/run/LevelManager.h"
#include "halvorn/world/spots/SpawnPoints.h"

namespace halvorn {
namespace {

/// Gives the milliseconds of the longest frame until the rooms of a level stand.
double Build(World& world, int seed, std::string_view floor) {
  const auto object = world.Create("Level");
  const auto level = object->AddComponent<LevelManager>();
  level->slotPrefab = Resources::Load<GameObject>("modules/slot")->GetComponent<ModulePlacer>();
  const auto preview = object->AddComponent<LevelPreview>();
  preview->seed = seed;
  preview->floor = Resources::Load<FloorDefinition>(floor);

  double longest = 0;
  while (!level->built) {
    const auto begin = std::chrono::steady_clock::now();
    world.Step();
    const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - begin;
    longest = std::max(longest, time.count());
  }
  return longest;
}

void BuildALargeLevel(benchmark::State& state) {
  World world;
  Build(world, 1, "levels/large");  // reads what is on the disk
  double longest = 0;
  int seed = 1;
  for (auto _ : state) {
    longest = std::max(longest, Build(world, ++seed, "levels/large"));
    state.PauseTiming();
    Object::DestroyImmediate(LevelManager::Instance()->gameObject);
    state.ResumeTiming();
  }
  state.counters["longest frame, ms"] = longest;
}
BENCHMARK(BuildALargeLevel)->Unit(benchmark::kMillisecond);

/// A player among a hundred machines.
void PlayALevel(benchmark::State& state, std::string_view floor) {
  World world;
  SceneManager::LoadSceneNow("start");
  world.Spawn("player/player", {0, 500, 0});
  Build(world, 3, floor);
  const auto level = LevelManager::Instance();
  std::vector<Ref<ActorSpawnPoint>> spots;
  for (const Room& room : Alive(level->levelRooms))
    spots.insert(spots.end(), room.actorSpawnPoints.begin(), room.actorSpawnPoints.end());
  for (int i = 0; i < 100; ++i)
    world.Spawn("range/dome", spots[i % spots.size()]->transform->Position());
  level->gameplayActive = level->timeRunning = true;
  world.Run(1);
  for (auto _ : state) world.Step();
  state.counters["rooms"] = static_cast<double>(level->levelRooms.size());
}
BENCHMARK_CAPTURE(PlayALevel, Small, "levels/preview")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(PlayALevel, Large, "levels/large")->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();

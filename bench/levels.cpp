// What a large level costs while it is built and while it is played, drawing aside. It has to stand
// within a second of processor time, no frame of which may take over 20 ms.

#include <benchmark/benchmark.h>

#include <chrono>

#include "engine/World.h"
#include "engine/scene/Resources.h"
#include "halvorn/developer/LevelPreview.h"
#include "halvorn/level/modules/ModulePlacer.h"
#include "halvorn/run/FloorDefinition.h"
#include "halvorn/run/LevelManager.h"

namespace halvorn {
namespace {

/// Milliseconds of the longest frame until the rooms of a level stand.
double Build(World& world, int seed) {
  const auto object = world.Create("Level");
  const auto level = object->AddComponent<LevelManager>();
  level->slotPrefab = Resources::Load<GameObject>("modules/slot")->GetComponent<ModulePlacer>();
  const auto preview = object->AddComponent<LevelPreview>();
  preview->seed = seed;
  preview->floor = Resources::Load<FloorDefinition>("levels/large");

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
  Build(world, 1);  // reads what is on the disk
  double longest = 0;
  int seed = 1;
  for (auto _ : state) {
    longest = std::max(longest, Build(world, ++seed));
    state.PauseTiming();
    Object::DestroyImmediate(LevelManager::Instance()->gameObject);
    state.ResumeTiming();
  }
  state.counters["longest frame, ms"] = longest;
}
BENCHMARK(BuildALargeLevel)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();

// What things cost that stand about in a level: the frame of an empty world, and what so many of
// them add to it.
#include <benchmark/benchmark.h>

#include "engine/World.h"
#include "engine/physics/Collider.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {
namespace {

void Frame(benchmark::State& state, const char* thing) {
  World world;
  world.Create<InputManager>();
  world.Create<LevelManager>()->gameplayActive = true;
  world.Create<BoxCollider>({200, -1.1f, 200})->SetSize({500, 1, 500});
  world.Spawn("player/player", {-20, 0, -20});
  if (thing)
    for (int i = 0; i < state.range(0); ++i) world.Spawn(thing, {i % 20 * 20.f, 0, i / 20 * 20.f});
  world.Run(3);  // those that fall have come to rest
  for (auto _ : state) world.Step();
}

BENCHMARK_CAPTURE(Frame, nothing, nullptr)->Arg(0);
BENCHMARK_CAPTURE(Frame, crates, "props/crate")->Arg(200);
BENCHMARK_CAPTURE(Frame, ways, "modules/connector")->Arg(100);
BENCHMARK_CAPTURE(Frame, stands, "devices/stand")->Arg(20);
BENCHMARK_CAPTURE(Frame, suns, "props/sun")->Arg(20);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();

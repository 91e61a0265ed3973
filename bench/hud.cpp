// What the HUD costs in a frame: the same player without and with it; at most 0.1 ms more.

#include <benchmark/benchmark.h>

#include "engine/World.h"
#include "engine/graphics/Screen.h"
#include "halvorn/run/LevelManager.h"

namespace halvorn {
namespace {

void Play(benchmark::State& state) {
  Screen::OpenNull(1920, 1080);
  World world;
  world.Spawn("game/bootstrap");
  world.Create<LevelManager>();
  world.Spawn("player/player");
  if (state.range(0)) world.Spawn("hud/hud");
  world.Run(1);
  for (auto _ : state) world.Step();
  Screen::Close();
}
BENCHMARK(Play)->Name("Frame")->ArgName("hud")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();

// What the HUD costs in a frame: the same player without and with it; at most 0.1 ms more. And the
// same among a hundred things, without and with their marks and their signs on the map; again at
// most 0.1 ms.

#include <benchmark/benchmark.h>

#include "engine/World.h"
#include "engine/graphics/Screen.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/items/MapIconView.h"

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

void Find(benchmark::State& state) {
  Screen::OpenNull(1920, 1080);
  World world;
  world.Spawn("game/bootstrap");
  const auto level = world.Create<LevelManager>();
  level->gameplayActive = level->timeRunning = true;
  world.Spawn("player/player");
  world.Spawn("hud/hud");
  for (int i = 0; i < 100; ++i) {
    const Vector3 way = Quaternion::Euler({0, static_cast<float>(i) * 37, 0}) * Vector3::Forward;
    const auto thing = world.Create("Thing", way * (10 + static_cast<float>(i)));
    if (!state.range(0)) continue;
    thing->AddComponent<IndicatorTarget>();
    thing->AddComponent<MapIconView>();
  }
  world.Run(1);
  for (auto _ : state) world.Step();
  Screen::Close();
}
BENCHMARK(Find)->Name("Frame")->ArgName("marked")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();

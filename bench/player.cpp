// What a player in the first hall costs, drawing aside: at most 0.3 ms a frame. In the range, where
// all kinds of things move, it is drawn, too: a frame allocates next to nothing.

#include "bench/Allocations.h"
#include "engine/World.h"
#include "engine/graphics/Screen.h"
#include "engine/input/InputEvents.h"
#include "engine/scene/SceneManager.h"

namespace halvorn {
namespace {

void WalkInTheHall(benchmark::State& state) {
  engine::World world;
  engine::SceneManager::LoadSceneNow("hall");
  world.Run(1);
  // Round and round, with steps, sliding along things and jumps.
  engine::InputEvents::Press(engine::KeyCode::W);
  engine::InputEvents::SetAction("LookX", 0.3f);
  engine::InputEvents::SetAction("Jump");
  for (auto _ : state) world.Step();
}
BENCHMARK(WalkInTheHall)->Unit(benchmark::kMicrosecond);

void StandInTheRange(benchmark::State& state) {
  engine::Screen::OpenNull(1280, 720);
  {
    engine::World world;
    engine::SceneManager::LoadSceneNow("range");
    world.Run(3);
    const AllocationCount count{state};
    for (auto _ : state) world.Step();
  }
  engine::Screen::Close();
}
BENCHMARK(StandInTheRange)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();

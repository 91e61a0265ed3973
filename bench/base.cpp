// What a frame costs at the base, with its board in view: 1 ms, without the card's own work, and no
// allocation.
#include "bench/Allocations.h"
#include "bench/Frames.h"
#include "engine/graphics/Screen.h"
#include "tests/halvorn/Run.h"

namespace halvorn {
namespace {

void StandBeforeTheBoard(benchmark::State& state) {
  Screen::OpenNull(1920, 1080);
  {
    World world;
    BeginRun();
    world.Run(3);
    FrameWatch watch(state);
    const AllocationCount count{state};
    for (auto _ : state) watch.Step(world);
  }
  Screen::Close();
}
BENCHMARK(StandBeforeTheBoard)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();

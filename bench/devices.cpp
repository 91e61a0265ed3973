// The player's hands: what a frame pays for asking them. Reading 30 actions has to stay under 10
// us.
#include <benchmark/benchmark.h>

#include "engine/World.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputKit.h"
#include "halvorn/platform/input/ActionInputReader.h"
#include "halvorn/platform/input/InputManager.h"

namespace halvorn {
namespace {

void ReadThirtyActions(benchmark::State& state) {
  World world;
  world.Create<InputManager>();
  world.Create<ActionInputReader>();
  InputEvents::Press(KeyCode::W);
  world.Step();
  for (auto _ : state) {
    for (int action = 0; action < 22; ++action)
      benchmark::DoNotOptimize(InputManager::GetButtonDown(static_cast<InputActionId>(action)));
    for (const char* name : {"MoveX", "MoveY", "LookX", "LookY"})
      benchmark::DoNotOptimize(InputService::GetAxis(name));
    for (const char* name : {"Fire1", "Fire2", "Fire3", "Fire4"})
      benchmark::DoNotOptimize(InputService::GetButton(name));
  }
}
BENCHMARK(ReadThirtyActions)->Unit(benchmark::kMicrosecond);

/// What comes on top once a frame, whoever asks.
void ListenToDevices(benchmark::State& state) {
  World world;
  InputEvents::Press(KeyCode::W);
  for (auto _ : state) InputKit::Read();
}
BENCHMARK(ListenToDevices)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();

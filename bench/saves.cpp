// What it costs the game to save.
#include <benchmark/benchmark.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"

namespace halvorn {
namespace {

/// The time that passes on the main thread; the rest happens beside the game. Wanted: below 1 ms.
void SaveProfile(benchmark::State& state) {
  World world;
  LogCapture log;
  world.Create<SaveFiles>();
  const auto saves = world.Create<SaveManager>();
  for (int i = 0; i < 7000; ++i)
    saves->profile.discoveredNames.push_back(Text("something found in hall ", i));
  state.counters["bytes"] = static_cast<double>(FileStorage::ToJson(saves->profile).size());
  for (auto _ : state) {
    saves->WriteProfile();
    state.PauseTiming();
    BackgroundWorker::FinishWrites();
    state.ResumeTiming();
  }
}
BENCHMARK(SaveProfile)->Unit(benchmark::kMicrosecond)->Iterations(200);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();

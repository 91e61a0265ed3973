// What light in the air adds to a frame at 1280 x 720 in software: frames with and without it take
// turns. `share` is what it adds; below a quarter.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>

#include "engine/World.h"
#include "engine/graphics/Screen.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/lighting/beams/VolumetricLightCamera.h"

namespace halvorn {
namespace {

double FrameTime(World& world) {
  const std::clock_t start = std::clock();
  world.Step(0.01f);
  benchmark::DoNotOptimize(Screen::ReadPixels());  // waits until it is drawn
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

double Median(std::vector<double> values) {
  std::ranges::nth_element(values, values.begin() + static_cast<long>(values.size() / 2));
  return values[values.size() / 2];
}

void Beams(benchmark::State& state) {
  World world;
  Screen::OpenOffscreen(1280, 720);
  SceneManager::LoadSceneNow("beams");
  world.Run(1);
  const auto eye = Object::FindObjectOfType<VolumetricLightCamera>();
  std::vector<double> with, without;
  for (auto _ : state) {
    eye->volumetricsEnabled = true;
    with.push_back(FrameTime(world));
    eye->volumetricsEnabled = false;
    without.push_back(FrameTime(world));
  }
  state.counters["ms"] = Median(without) * 1000;
  state.counters["share"] = Median(with) / Median(without) - 1;
  Screen::Close();
}
BENCHMARK(Beams)->Iterations(40)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();

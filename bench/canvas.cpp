// What a full canvas costs in a frame. Nothing is told of changes, so standing still costs time
// too; but only what changed is laid out anew.
//
//   Canvas/changes:1    at most 10 % more than Canvas/changes:0
//   Canvas/changes:500  what it would be if each frame laid out everything

#include <benchmark/benchmark.h>

#include "engine/World.h"
#include "engine/base/Text.h"
#include "engine/graphics/Screen.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"

namespace engine {
namespace {

void ShowTexts(benchmark::State& state) {
  constexpr int kTexts = 500;
  Screen::OpenNull(1280, 720);
  World world;
  auto canvas = GameObject::Create("Canvas");
  canvas->AddComponent<RectTransform>();
  canvas->AddComponent<Canvas>();
  std::vector<Ref<Label>> labels;
  for (int i = 0; i < kTexts; ++i) {
    auto object = GameObject::Create("Label", canvas->transform);
    auto place = object->AddComponent<RectTransform>();
    place->SetSizeDelta({150, 40});
    place->SetAnchoredPosition({static_cast<float>(i % 8) * 160 - 560, static_cast<float>(i / 8)});
    labels.push_back(object->AddComponent<Label>());
    labels.back()->text = Text("Entry ", i, " of a list that wraps");
  }
  world.Step();

  int count = 0;
  for (auto _ : state) {
    for (int i = 0; i < state.range(0); ++i)
      labels[i]->text = Text("Entry ", ++count % 1000, " of a list that wraps");
    world.Step();
  }
  Screen::Close();
}
BENCHMARK(ShowTexts)->Name("Canvas")->ArgName("changes")->Arg(0)->Arg(1)->Arg(500)->Unit(
    benchmark::kMicrosecond);

}  // namespace
}  // namespace engine

BENCHMARK_MAIN();

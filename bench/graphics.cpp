// What drawing costs.
//
//   Record   2,000 things in view that share 20 meshes and materials: to find and sort them, and to
//            write down what the device shall do. Below 2 ms of processor time.
//   Gallery  A whole frame at 1280 x 720 in software. Below 33 ms on 8 cores that are free.

#include <benchmark/benchmark.h>

#include "engine/World.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/picture/Pipeline.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/SceneManager.h"

namespace engine {
namespace {

void Record(benchmark::State& state) {
  constexpr int kThings = 2000, kKinds = 20;
  World world;
  Screen::OpenNull(1280, 720);
  world.Create<Camera>({0, 0, -60});
  const auto sun = world.Create<Light>();
  sun->type = LightType::Directional;
  sun->shadows = LightShadows::Hard;
  std::vector<Ref<Mesh>> meshes;
  std::vector<Ref<Material>> materials;
  for (int i = 0; i < kKinds; ++i) {
    meshes.push_back(Object::Instantiate(Mesh::Primitive(PrimitiveType::Cube)));
    materials.push_back(new Material("lit"));
  }
  for (int i = 0; i < kThings; ++i) {
    const auto thing =
        world.Create<MeshRenderer>({static_cast<float>(i % 50 - 25),
                                    static_cast<float>(i / 50 - 20), static_cast<float>(i % 7)});
    thing->SetSharedMesh(meshes[static_cast<std::size_t>(i % kKinds)]);
    thing->SetMaterial(materials[static_cast<std::size_t>(i * 7 % kKinds)]);
  }
  world.Step();
  for (auto _ : state) {
    ++Time::frameCount;
    Pipeline::RenderAll();
  }
  Screen::Close();
}
BENCHMARK(Record)->Unit(benchmark::kMillisecond);

void Gallery(benchmark::State& state) {
  World world;
  Screen::OpenOffscreen(1280, 720);
  SceneManager::LoadSceneNow("gallery");
  world.Step();
  for (auto _ : state) {
    world.Step();
    benchmark::DoNotOptimize(Screen::ReadPixels());  // waits until it is drawn
  }
  Screen::Close();
}
BENCHMARK(Gallery)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

}  // namespace
}  // namespace engine

BENCHMARK_MAIN();

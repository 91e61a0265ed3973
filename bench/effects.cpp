// What it costs when things break, and when fields move sparks.
//
//   Debris/flying       500 pieces in the air or on the floor, awake: under 1 ms a step
//   Debris/lying        the same, at rest: next to nothing
//   Field               10,000 sparks: under 1 ms a frame; on the device 100,000, without a wait
//   Pool                one effect out and back: allocates nothing

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>

#include "bench/Allocations.h"
#include "engine/World.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Screen.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Resources.h"
#include "halvorn/Layers.h"
#include "halvorn/effects/debris/Debris.h"
#include "halvorn/effects/fields/ForceFields.h"
#include "halvorn/effects/pools/EffectPool.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {
namespace {

/// Crates break in rows until 500 pieces fly; then a second passes, or many when they lie.
void Break(benchmark::State& state, bool lying) {
  World world;
  const auto floor = world.Create("Floor", {0, -1, 0});
  floor->layer = Layer::Solid;
  floor->AddComponent<BoxCollider>()->SetSize({300, 2, 300});
  world.Create<ObjectPool>();
  world.Spawn("props/debris");
  const auto debris = Debris::Instance();
  debris->mostFlying = debris->mostLying = 500;
  debris->lieTime = 1e9f;
  debris->chipsPerPiece = 0;
  const auto crate = world.Spawn("props/crate");
  for (int i = 0; debris->FlyingCount() < 500; ++i) {
    crate->transform->SetPosition(Vector3(i % 10, 0, i / 10) * 4 + Vector3::Up);
    Debris::Scatter(*crate, crate->transform->Position() + Vector3::Down);
  }
  Object::DestroyImmediate(crate);
  if (lying) world.Run(debris->longestFlight + 1);
  for (auto _ : state) world.Step();
  state.counters["pieces"] = lying ? debris->LyingCount() : debris->FlyingCount();
}
BENCHMARK_CAPTURE(Break, flying, false)
    ->Name("Debris/flying")
    ->Unit(benchmark::kMillisecond)
    ->Iterations(60);
BENCHMARK_CAPTURE(Break, lying, true)->Name("Debris/lying")->Unit(benchmark::kMillisecond);

/// Sparks in a vortex; what the same sparks cost without one is taken off.
void Field(benchmark::State& state, bool onDevice) {
  Screen::OpenOffscreen(64, 64);
  World world;
  const auto sparks = world.Create<ParticleSystem>();
  sparks->main.maxParticles = static_cast<int>(state.range(0));
  sparks->main.startLifetime = 1000;
  sparks->main.simulationSpace = ParticleSystemSimulationSpace::World;
  sparks->emission.enabled = false;
  sparks->Emit(sparks->main.maxParticles);
  const auto field = sparks->gameObject->AddComponent<VortexForceField>();
  field->onDevice = onDevice;
  if (onDevice && Device::Get().IsIdle()) state.SkipWithError("no OpenGL here");
  world.Run(0.2f);
  for (auto _ : state) {
    state.PauseTiming();
    field->SetEnabled(false);
    const auto plain = std::chrono::steady_clock::now();
    world.Step();
    const auto without = std::chrono::steady_clock::now() - plain;
    field->SetEnabled(true);
    state.ResumeTiming();
    const auto begin = std::chrono::steady_clock::now();
    world.Step();
    const auto with = std::chrono::steady_clock::now() - begin;
    state.SetIterationTime(std::max(std::chrono::duration<double>(with - without).count(), 0.));
  }
  Screen::Close();
}
BENCHMARK_CAPTURE(Field, processor, false)
    ->Name("Field/processor")
    ->Arg(10000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Field, device, true)
    ->Name("Field/device")
    ->Arg(100000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

void Pool(benchmark::State& state) {
  World world;
  world.Create<ObjectPool>();
  world.Spawn("effects/services");
  world.Step();
  const auto pool = EffectPool::Find();
  const auto shot = Resources::Load<GameObject>("effects/shot");
  for (int i = 0; i < 100; ++i) pool->Despawn(pool->Spawn(shot, {}));
  AllocationCount count{state};
  for (auto _ : state) pool->Despawn(pool->Spawn(shot, {}));
}
BENCHMARK(Pool)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();

// What the game's framework costs. It is to stay within these limits:
//
//   RaiseForTenListeners        3 times TenVirtualCalls, and no allocations
//   SpawnAndDespawn             a tenth of InstantiateAndDestroy
//   FrameWithTenThousandTimers  200 microseconds
//   RadiusQuery...              5 microseconds

#include <benchmark/benchmark.h>

#include "bench/Allocations.h"
#include "engine/World.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Random.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Describe.h"
#include "halvorn/core/TimerScheduler.h"
#include "halvorn/core/events/GameEvent.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/space/SpatialHashGrid.h"

namespace halvorn {

class Ear : public Behaviour {
 public:
  virtual void Hear() { ++heard; }
  // Does the same work as Hear, so the two benchmarks differ in how the call arrives, not in what
  // it does.
  void OnRaised() { ++heard; }
  int heard = 0;

  TYPE(Ear, Behaviour)
};
DESCRIBE(Ear)

/// With it, the compiler can't guess whom a virtual call reaches.
class OtherEar : public Ear {
 public:
  void Hear() override { --heard; }

  TYPE(OtherEar, Ear)
};
DESCRIBE(OtherEar)

static void TenVirtualCalls(benchmark::State& state) {
  World world;
  std::vector<Ear*> ears;
  // Raw pointers, so that the loop measures the virtual call and no access through a Ref.
  for (int i = 0; i < 10; ++i) ears.push_back(world.Create<Ear>().Get());
  // Stands after the setup, whose allocations therefore don't count. It is destroyed before the
  // world, so those of the teardown don't either.
  AllocationCount count{state};
  for (auto _ : state) {
    for (Ear* ear : ears) ear->Hear();
    // Makes the compiler write each `heard` to memory in every round; otherwise it could fold many
    // rounds into one.
    benchmark::ClobberMemory();
  }
}
BENCHMARK(TenVirtualCalls);

static void RaiseForTenListeners(benchmark::State& state) {
  World world;
  GameEvent event;
  for (int i = 0; i < 10; ++i) event.AddListener(Bind<&Ear::OnRaised>(world.Create<Ear>()));
  // Raised once before the count begins, so that anything set up by the first raise isn't charged
  // to the rounds.
  event.Raise();
  AllocationCount count{state};
  for (auto _ : state) {
    event.Raise();
    benchmark::ClobberMemory();
  }
}
BENCHMARK(RaiseForTenListeners);

/// What a shot leaves where it hits.
static Ref<GameObject> MakePrefab() {
  const auto prefab = GameObject::CreatePrefab("Impact");
  prefab->AddComponent<AudioSource>();
  // With the root this makes four objects, all of which each copy has to repeat.
  for (const char* part : {"Sparks", "Smoke", "Dust"})
    GameObject::Create(part, prefab->transform)->AddComponent<ParticleSystem>();
  return prefab;
}

static void InstantiateAndDestroy(benchmark::State& state) {
  World world;
  const auto prefab = MakePrefab();
  int count = 0;
  for (auto _ : state) {
    Object::Destroy(Object::Instantiate(prefab));
    // Rounds 100, 200 and so on also pay for a frame, which adds a hundredth of its cost to the
    // mean.
    if (++count % 100 == 0) world.Step();
  }
}
BENCHMARK(InstantiateAndDestroy);

static void SpawnAndDespawn(benchmark::State& state) {
  World world;
  const auto prefab = MakePrefab();
  world.Create<ObjectPool>();
  // Warms the pool up before the count, so that the rounds below measure reuse and not the first
  // copy.
  for (int i = 0; i < 2; ++i) ObjectPool::DespawnObject(ObjectPool::Spawn(prefab));
  AllocationCount count{state};
  for (auto _ : state) ObjectPool::DespawnObject(ObjectPool::Spawn(prefab));
}
BENCHMARK(SpawnAndDespawn);

static void FrameWithTenThousandTimers(benchmark::State& state) {
  World world;
  const auto ear = world.Create<Ear>();
  // At 0.001 a frame, a delay of 1e6 takes a billion frames. So no timer comes due, and all ten
  // thousand keep waiting throughout.
  for (int i = 0; i < 10000; ++i) TimerScheduler::Schedule(1e6f, Bind<&Ear::OnRaised>(ear));
  for (auto _ : state) world.Step(0.001f);
}
BENCHMARK(FrameWithTenThousandTimers)->Unit(benchmark::kMicrosecond);

static void RadiusQueryAmongFiveThousand(benchmark::State& state) {
  World world;
  SpatialHashGrid<Ear> grid(10);
  // The query's ball lies wholly inside this one: its centre is about 36 from the middle, and 36 +
  // 20 is below 150. With an even spread it should find about 5000 * (20 / 150)^3, or 12 ears.
  for (int i = 0; i < 5000; ++i) grid.Add(world.Create<Ear>(Random::insideUnitSphere() * 150));
  // Declared outside the loop, so that its storage can serve every query.
  std::vector<Ref<Ear>> found;
  for (auto _ : state) grid.Query({20, 5, -30}, 20, true, false, found);
  state.counters["found"] = double(found.size());
}
BENCHMARK(RadiusQueryAmongFiveThousand)->Unit(benchmark::kMicrosecond);

}  // namespace halvorn

BENCHMARK_MAIN();

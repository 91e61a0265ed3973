// What the object model costs, beside the plain code it stands in for.
//
//   Update/turning      at most 3 times Loop/turning
//   Routines/waiting    under 2 % of a frame at 60 Hz: 333 us
//   Instantiate/prefab  at most 10 times New/prefab
//   Frame/silent        as much for 10,000 components without messages as for none

#include <benchmark/benchmark.h>

#include <memory>
#include <vector>

#include "engine/World.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"

namespace engine {
namespace {

// Times work done through components and, for turning and prefabs, the same kind of work in plain
// code, so that the difference is the price of the engine. Each engine benchmark fills a World of
// its own before the timed loop, which then only steps it or copies a prefab. The components are
// the load: one works in Update, one sits in a coroutine, and one has fields but no messages.
constexpr int kObjects = 10000;
constexpr float kFrame = 0.001f;  // too short for a fixed step in most of them

class Turner : public Behaviour {
 public:
  Vector3 speed{0, 90, 10};  ///< degrees a second

 protected:
  void Update() override { transform->Rotate(speed * Time::deltaTime); }

  TYPE(Turner, Behaviour)
};
DESCRIBE(Turner)

class Waiter : public Behaviour {
 protected:
  void Start() override { StartCoroutine(Wait()); }

 private:
  Routine Wait() {
    // A wait of 1000 s at 0.001 s a step lasts about a million steps, so the timed loop sees
    // routines that wait, not routines that resume.
    for (;;) co_await Seconds(1000);
  }

  TYPE(Waiter, Behaviour)
};
DESCRIBE(Waiter)

struct Shape {
  std::vector<float> sides{1, 2, 3};
  std::string label;
};
RECORD(Shape, sides, label)

class Part : public Behaviour {
 public:
  float weight = 1;
  std::string label = "part of a machine";
  // The 2 is a count, since no Shape can be made from an int: two shapes, each with its own three
  // sides, so every copy of a Part has several blocks to allocate.
  std::vector<Shape> shapes{2};
  Ref<Part> next;

  TYPE(Part, Behaviour)
};
DESCRIBE(Part, FIELDS(weight, label, shapes, next))

void LoopTurning(benchmark::State& state) {
  std::vector<Quaternion> rotations(kObjects, Quaternion::Identity);
  const std::vector<Vector3> speeds(kObjects, Vector3(0, 90, 10));
  for (auto _ : state) {
    for (int i = 0; i < kObjects; ++i) rotations[i] *= Quaternion::Euler(speeds[i] * kFrame);
    benchmark::ClobberMemory();
  }
}
BENCHMARK(LoopTurning)->Name("Loop/turning")->Unit(benchmark::kMicrosecond);

void UpdateTurning(benchmark::State& state) {
  World world;
  for (int i = 0; i < kObjects; ++i) world.Create<Turner>();
  for (auto _ : state) world.Step(kFrame);
}
BENCHMARK(UpdateTurning)->Name("Update/turning")->Unit(benchmark::kMicrosecond);

void RoutinesWaiting(benchmark::State& state) {
  World world;
  for (int i = 0; i < kObjects; ++i) world.Create<Waiter>();
  world.Step();
  for (auto _ : state) world.Step(kFrame);
}
BENCHMARK(RoutinesWaiting)->Name("Routines/waiting")->Unit(benchmark::kMicrosecond);

void SilentFrame(benchmark::State& state) {
  World world;
  for (int i = 0; i < state.range(0); ++i) world.Create<Part>();
  for (auto _ : state) world.Step(kFrame);
}
BENCHMARK(SilentFrame)->Name("Frame/silent")->Arg(0)->Arg(kObjects);

void NewPrefab(benchmark::State& state) {
  for (auto _ : state) {
    // Slots 0 to 9 hold transforms and 10 to 29 parts, as many as the ten objects of the prefab
    // have. The pointers free them at the end of each pass, so freeing is timed as well.
    std::unique_ptr<Object> parts[30];
    for (int i = 0; i < 10; ++i) {
      parts[i] = std::make_unique<Transform>();
      parts[i + 10] = std::make_unique<Part>();
      parts[i + 20] = std::make_unique<Part>();
    }
    benchmark::DoNotOptimize(parts);
  }
}
BENCHMARK(NewPrefab)->Name("New/prefab");

void InstantiatePrefab(benchmark::State& state) {
  World world;
  const auto prefab = GameObject::CreatePrefab("Machine");
  Ref<Part> last;
  for (int i = 0; i < 10; ++i) {
    const auto object = i ? GameObject::Create("Part", Ref(prefab->transform)) : prefab;
    // The first part of an object points to the second part of the object before it, and the very
    // first to nothing. So the references cross from object to object within the prefab.
    object->AddComponent<Part>()->next = last;
    last = object->AddComponent<Part>();
  }
  int made = 0;
  for (auto _ : state) {
    Object::DestroyImmediate(Object::Instantiate(prefab));
    // Pausing the clock costs time itself, so passes 1 to 999 skip it and only every thousandth
    // clears away the destroyed copies.
    if (++made % 1000) continue;
    state.PauseTiming();
    world.Step(0);  // frees them
    state.ResumeTiming();
  }
}
BENCHMARK(InstantiatePrefab)->Name("Instantiate/prefab");

}  // namespace
}  // namespace engine

BENCHMARK_MAIN();

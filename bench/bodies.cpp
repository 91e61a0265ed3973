// Bodies that walk: what one costs in each fixed step, and what many do.
#include <benchmark/benchmark.h>

#include "engine/World.h"
#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "halvorn/animation/walkers/WalkerBodyComponent.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {
namespace {

// The world stands first among the members, so it is destroyed last, after the references to its
// walkers.
struct Yard {
  World world;
  std::vector<Ref<WalkerBodyComponent>> walkers;

  Yard(const char* prefab, int count) {
    // The box is 1 thick and centred at -0.5, so its top lies at height 0.
    const auto floor = world.Create("Floor", {0, -0.5f, 0});
    floor->layer = Layer::Solid;
    floor->AddComponent<BoxCollider>()->SetSize({400, 1, 400});
    for (int i = 0; i < count; ++i) {
      // Rows of ten, 5 apart. Walker 23 is the fourth in the third row: x = 3 * 5 - 25 = -10, z =
      // 2 * 5 - 25 = -15. The division i / 10 has to stay one of integers, or the rows would
      // slant.
      const Vector3 place(float(i % 10) * 5 - 25, 1.35f, float(i / 10) * 5 - 25);
      walkers.push_back(world.Spawn(prefab, place)->GetComponent<WalkerBodyComponent>());
    }
    world.Run(1);
  }

  /// All go round in circles.
  void Steer() {
    for (const auto& walker : walkers) {
      // The turn starts from where the walker faces now, not from its last target. So the target
      // stays 5 degrees to the side and 2 ahead, and nobody arrives as long as this is called
      // before each step.
      const Vector3 ahead = Quaternion::Euler({0, 5, 0}) *
                            SpatialMath::Flatten(walker->transform->Forward()).Normalized();
      walker->walkerTargetPosition = walker->transform->Position() + ahead * 2;
      walker->walkerTargetRotation = Quaternion::LookRotation(ahead);
    }
  }
};

/// The part of the step that is theirs: their physics comes on top.
void Walk(benchmark::State& state, const char* prefab, int count) {
  Yard yard(prefab, count);
  for (auto _ : state) {
    yard.Steer();
    yard.world.Step(Time::fixedDeltaTime);
    // Read after the step that sets it. Manual time is given in seconds, so 0.5 ms becomes 0.0005;
    // the rest of the step and the steering stay out of the result.
    state.SetIterationTime(MotionKitManager::lastFixedMilliseconds / 1000);
  }
}
BENCHMARK_CAPTURE(Walk, TwoLegs, "motion/biped", 1)
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond)
    ->Name("Two legs");
BENCHMARK_CAPTURE(Walk, FourLegs, "motion/spider", 1)
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond)
    ->Name("Four legs of three bones");
BENCHMARK_CAPTURE(Walk, Fifty, "motion/biped", 50)
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond)
    ->Name("Fifty of them");

// The same fifty as in Walk, but Steer is never called, so they get no new targets.
void Stand(benchmark::State& state) {
  Yard yard("motion/biped", 50);
  for (auto _ : state) {
    yard.world.Step(Time::fixedDeltaTime);
    state.SetIterationTime(MotionKitManager::lastFixedMilliseconds / 1000);
  }
}
BENCHMARK(Stand)->UseManualTime()->Unit(benchmark::kMicrosecond)->Name("Fifty that stand");

/// A whole frame of pennants that are carried about, five bones each.
void Swing(benchmark::State& state) {
  World world;
  const auto carrier = world.Create("Carrier")->transform;
  for (int i = 0; i < 40; ++i) world.Spawn("props/pennant")->transform->SetParent(carrier, false);
  for (auto _ : state) {
    // Turns the carrier in each frame, so that the pennants are never left at rest.
    carrier->Rotate({0, 2, 0});
    world.Step();
  }
}
BENCHMARK(Swing)->Unit(benchmark::kMicrosecond)->Name("Forty pennants");

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();

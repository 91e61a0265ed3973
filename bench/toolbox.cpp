// What the game asks of its toolbox thousands of times a frame.
#include <benchmark/benchmark.h>

#include "engine/base/Matrix4x4.h"
#include "engine/base/Random.h"
#include "halvorn/util/motion/Noise.h"
#include "halvorn/util/space/LooseOctree.h"

namespace halvorn {
namespace {

// Times small helpers that are called in bulk. The town holds the same 10,000 boxes in a list and,
// under the same indices, in an octree, so the two frustum benchmarks answer one question in two
// ways and their "seen" counters can be compared. TheTown builds it once, on first use, from a
// fixed seed, and it is constant from then on. The Euler and matrix benchmarks feed each result
// into the next pass, so the work cannot be done once and reused.
struct Town {
  std::vector<Bounds> boxes;
  LooseOctree<int> octree{Vector3::Zero, 10, 0, 1};
  std::vector<Plane> frustum;
  Bounds around;

  Town() {
    RandomStream random(1);
    for (int i = 0; i < 10000; ++i) {
      const Vector3 place = random.insideUnitSphere() * 500;
      const float size = random.Range(0.5f, 5);
      boxes.emplace_back(place, Vector3(size, size, size));
      octree.Add(i, boxes.back().Min(), boxes.back().Max());
    }
    // A camera in the middle that sees 100 m far: 60 degrees high, 90 wide.
    const Vector3 corners[] = {
        {-100, -57.7f, 100}, {100, -57.7f, 100}, {100, 57.7f, 100}, {-100, 57.7f, 100}};
    // Starts as a point at the camera and grows to the far corners, which gives -100, -57.7, 0 to
    // 100, 57.7, 100.
    around = Bounds(Vector3::Zero, Vector3::Zero);
    for (int i = 0; i < 4; ++i) {
      // Each side plane runs through the camera and two neighbouring corners; the remainder joins
      // corner 3 to corner 0. The order of the points decides which way a plane faces.
      frustum.emplace_back(Vector3::Zero, corners[i], corners[(i + 1) % 4]);
      around.Encapsulate(corners[i]);
    }
    // The far plane looks back and the near one forward, so both face into the view.
    frustum.emplace_back(Vector3::Back, Vector3(0, 0, 100));
    frustum.emplace_back(Vector3::Forward, Vector3(0, 0, 0.1f));
  }
};
const Town& TheTown() {
  static const Town town;
  return town;
}

void FrustumThroughOctree(benchmark::State& state) {
  const Town& town = TheTown();
  std::vector<int> seen;
  for (auto _ : state) {
    // Clearing keeps the capacity, so later passes do not pay for growing the list.
    seen.clear();
    town.octree.Query(town.frustum, town.around.Min(), town.around.Max(), seen);
    benchmark::DoNotOptimize(seen.data());
  }
  state.counters["seen"] = static_cast<double>(seen.size());
}
BENCHMARK(FrustumThroughOctree);

void FrustumThroughList(benchmark::State& state) {
  const Town& town = TheTown();
  std::vector<int> seen;
  for (auto _ : state) {
    seen.clear();
    for (int i = 0; i < static_cast<int>(town.boxes.size()); ++i) {
      const Bounds& box = town.boxes[i];
      // The cheap box test comes first and spares most boxes the planes. Only kOutside is turned
      // away, so boxes cut by a plane count as seen.
      if (box.Intersects(town.around) &&
          LooseOctree<int>::TestPlanes({box.Min(), box.Max()}, town.frustum) !=
              LooseOctree<int>::kOutside)
        seen.push_back(i);
    }
    benchmark::DoNotOptimize(seen.data());
  }
  state.counters["seen"] = static_cast<double>(seen.size());
}
BENCHMARK(FrustumThroughList);

void ShakeOffset(benchmark::State& state) {
  for (auto _ : state) {
    Time::time += 0.01f;
    benchmark::DoNotOptimize(NoiseShake::GetOffsetDelta(1));
  }
}
BENCHMARK(ShakeOffset);

void EulerThereAndBack(benchmark::State& state) {
  Vector3 angles(10, 20, 30);
  for (auto _ : state) benchmark::DoNotOptimize(angles = Quaternion::Euler(angles).EulerAngles());
}
BENCHMARK(EulerThereAndBack);

void InvertPose(benchmark::State& state) {
  Matrix4x4 pose = Matrix4x4::TRS({1, 2, 3}, Quaternion::Euler(10, 20, 30), Vector3::One);
  for (auto _ : state) benchmark::DoNotOptimize(pose = pose.Inverse());
}
BENCHMARK(InvertPose);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();

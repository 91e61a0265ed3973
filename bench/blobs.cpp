// What it costs to grow a mesh from densities.
//
//   DensityGrid  64 x 64 x 64 points: under 20 ms on one core

#include <benchmark/benchmark.h>

#include <cmath>

#include "engine/graphics/shapes/Mesh.h"
#include "halvorn/util/blobs/VoxelMeshBuilder.h"

namespace halvorn {
namespace {

constexpr int kSize = 64;

void DensityGrid(benchmark::State& state) {
  std::vector<Vector3> positions;
  std::vector<float> densities;
  // x runs fastest, then y, then z, and both lists keep the same order: point (1, 2, 3) has index
  // 1 + 2 * 64 + 3 * 4096 = 12417.
  for (int z = 0; z < kSize; ++z) {
    for (int y = 0; y < kSize; ++y) {
      for (int x = 0; x < kSize; ++x) {
        // Points lie 0.2 apart, so the grid spans 63 * 0.2 = 12.6 each way, about two full periods
        // of the sines below.
        positions.push_back(Vector3(Vector3Int(x, y, z)) * 0.2f);
        const Vector3 p = positions.back();  // tunnels that cross each other everywhere
        densities.push_back(std::sin(p.x) * std::cos(p.y) + std::sin(p.y) * std::cos(p.z) +
                            std::sin(p.z) * std::cos(p.x));
      }
    }
  }
  for (auto _ : state) {
    const Ref<Mesh> mesh =
        VoxelMeshBuilder::BuildFromDensityGrid({kSize, kSize, kSize}, positions, densities, {});
    state.counters["triangles"] = static_cast<double>(mesh->Triangles().size() / 3);
    // Ends the mesh within its round, so meshes don't pile up; the time includes this.
    Object::DestroyImmediate(mesh);
  }
}
BENCHMARK(DensityGrid)->Unit(benchmark::kMillisecond);

void BlobMesh(benchmark::State& state) {
  std::vector<BlobSphere> spheres;
  for (int i = 0; i < 20; ++i)
    spheres.push_back(
        {{std::sin(i * 1.3f) * 4, std::cos(i * 2.1f) * 4, std::sin(i * 0.7f) * 4}, 2});
  for (auto _ : state) {
    // A new mesh in each round, so that none gains from vertex storage that the last round left.
    Mesh mesh;
    VoxelMeshBuilder::BuildBlobMesh(mesh, {{}, {12, 12, 12}}, 0.2f, spheres, {});
    benchmark::DoNotOptimize(mesh.vertices.data());
  }
}
BENCHMARK(BlobMesh)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();

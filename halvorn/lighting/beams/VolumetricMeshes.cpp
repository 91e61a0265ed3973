/*
 * Builds the simple closed shapes and the flat quad from lists of corners and triangles, which
 * Make turns into a Mesh. Quad, Spot and Point build theirs when first asked and hand out the same
 * mesh afterwards, so a change to one of these reaches everybody who holds it.
 */
#include "halvorn/lighting/beams/VolumetricMeshes.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "engine/base/Static.h"
#include "halvorn/util/Pair.h"

namespace halvorn {
namespace {

struct TriangleIndices {
  std::uint32_t first, second, third;
};

Ref<Mesh> Make(std::vector<Vector3> vertices, const std::vector<TriangleIndices>& faces) {
  const Ref<Mesh> mesh(new Mesh);
  mesh->vertices = std::move(vertices);
  std::vector<std::uint32_t> indices;
  for (const auto& [first, second, third] : faces)
    indices.insert(indices.end(), {first, second, third});
  mesh->SetTriangles(std::move(indices));
  mesh->Changed();
  return mesh;
}

}  // namespace

Ref<Mesh> VolumetricMeshes::CreatePyramidMesh(int sides, bool circumscribed) {
  const float turn = 2 * Mathf::kPi / static_cast<float>(sides);
  // Dividing by the cosine pushes the corners out until the middles of the sides touch the circle.
  // With 4 sides the radius is 0.5 / cos 45° = 0.707, which puts the corners at ±0.5 in x and y.
  const float radius = circumscribed ? 0.5f : 0.5f / std::cos(turn / 2);
  std::vector<Vector3> vertices{Vector3::Zero};
  std::vector<TriangleIndices> faces;
  const auto count = static_cast<std::uint32_t>(sides);
  for (std::uint32_t i = 1; i <= count; ++i) {
    const float angle = turn * (0.5f - static_cast<float>(i - 1));
    vertices.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 1);
    // The remainder closes the ring: with 4 sides the last face is 0, 4, 1.
    faces.push_back({0, i, i % count + 1});
    // The base is a fan from corner 1, which starts at the third corner: 4 sides give the
    // triangles 1, 3, 2 and 1, 4, 3.
    if (i > 2) faces.push_back({1, i, i - 1});
  }
  return Make(std::move(vertices), faces);
}

Ref<Mesh> VolumetricMeshes::CreateSphereMesh(int subdivisions, float radius) {
  // The golden ratio: with it the twelve corners are those of an icosahedron.
  const float t = (1 + std::sqrt(5.f)) / 2;
  std::vector<Vector3> vertices{{-1, t, 0}, {1, t, 0}, {-1, -t, 0}, {1, -t, 0},
                                {0, -1, t}, {0, 1, t}, {0, -1, -t}, {0, 1, -t},
                                {t, 0, -1}, {t, 0, 1}, {-t, 0, -1}, {-t, 0, 1}};
  for (Vector3& vertex : vertices) vertex = vertex.Normalized() * radius;
  std::vector<TriangleIndices> faces{{0, 11, 5}, {0, 5, 1},  {0, 1, 7},   {0, 7, 10}, {0, 10, 11},
                                     {1, 5, 9},  {5, 11, 4}, {11, 10, 2}, {10, 7, 6}, {7, 1, 8},
                                     {3, 9, 4},  {3, 4, 2},  {3, 2, 6},   {3, 6, 8},  {3, 8, 9},
                                     {4, 9, 5},  {2, 4, 11}, {6, 2, 10},  {8, 6, 7},  {9, 8, 1}};

  std::unordered_map<Pair<std::uint32_t, std::uint32_t>, std::uint32_t> known;
  const auto midpoint = [&](std::uint32_t a, std::uint32_t b) {
    // Two triangles share an edge but run along it in opposite directions. Sorting its ends gives
    // both the same key, so they get one common vertex; the stored index is that of the vertex
    // pushed next.
    const auto [found, isNew] =
        known.try_emplace({std::min(a, b), std::max(a, b)}, vertices.size());
    if (isNew) vertices.push_back((vertices[a] + vertices[b]).Normalized() * radius);
    return found->second;
  };
  for (int i = 0; i < subdivisions; ++i) {
    std::vector<TriangleIndices> finer;
    for (const auto& [p, q, r] : faces) {
      const std::uint32_t a = midpoint(p, q), b = midpoint(q, r), c = midpoint(r, p);
      // Three corner triangles and the middle one, wound as the old one was. One round makes 80
      // triangles of 20, and 42 vertices of 12.
      finer.insert(finer.end(), {{p, a, c}, {q, b, a}, {r, c, b}, {a, b, c}});
    }
    faces = std::move(finer);
  }
  return Make(std::move(vertices), faces);
}

Ref<Mesh> VolumetricMeshes::CreateQuadMesh() {
  const Ref<Mesh> mesh =
      Make({{-1, -1, 0}, {1, -1, 0}, {-1, 1, 0}, {1, 1, 0}}, {{0, 1, 2}, {2, 1, 3}});
  mesh->uv = {{0, 0}, {1, 0}, {0, 1}, {1, 1}};
  // Make has reported its change before the uv were there, so they need another.
  mesh->Changed();
  return mesh;
}

Ref<Mesh> VolumetricMeshes::Quad() {
  static Static<Ref<Mesh>> kept;
  if (!*kept) kept = CreateQuadMesh();
  return *kept;
}

Ref<Mesh> VolumetricMeshes::Spot() {
  static Static<Ref<Mesh>> kept;
  if (!*kept) kept = CreatePyramidMesh(4, false);
  return *kept;
}

Ref<Mesh> VolumetricMeshes::Point() {
  static Static<Ref<Mesh>> kept;
  // Flat faces cut inside the sphere that their corners lie on. At 0.56 the nearest ones are still
  // about 0.523 from the centre, outside the ball's 0.5.
  if (!*kept) kept = CreateSphereMesh(1, 0.56f);
  return *kept;
}

}  // namespace halvorn

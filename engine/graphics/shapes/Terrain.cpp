/*
 * Turns a grid of heights into a collider and a coloured mesh. Enabling the terrain or changing
 * its fields leads to Build, which adds the collider and the renderer where they are missing and
 * refills both. Build asks CoverAt for the layer weights at each vertex, so the cover may be finer
 * or coarser than the heights.
 */
#include "engine/graphics/shapes/Terrain.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Transform.h"

namespace engine {

RECORD(TerrainLayer, color, texture)
DESCRIBE(Terrain, FIELDS(size, columns, heights, layers, coverColumns, cover))

std::vector<float> Terrain::CoverAt(Vector3 position) const {
  const int layerCount = static_cast<int>(layers.size());
  const int rowLength = coverColumns * layerCount;
  const int rows = rowLength > 0 ? static_cast<int>(cover.size()) / rowLength : 0;
  if (rows == 0) return {};
  const Vector3 on = position - transform->Position();
  // Cover values fill cells, not grid points: with 4 columns over 100 metres, 60 gives 2.4 and so
  // cell 2. The far edge gives 4 and is clamped to 3, as is anything beyond it.
  const auto spot = [](float place, float length, int count) {
    return std::clamp(static_cast<int>(place / length * static_cast<float>(count)), 0, count - 1);
  };
  const int x = spot(on.x, size.x, coverColumns), z = spot(on.z, size.z, rows);
  const auto first = cover.begin() + z * rowLength + x * layerCount;
  return {first, first + layerCount};
}

void Terrain::OnFieldsChanged() {
  if (isActiveAndEnabled()) Build();
}

void Terrain::Build() {
  // Fewer than two columns give no rows, which also keeps the divisions by columns - 1 and rows -
  // 1 below from dividing by zero.
  const int rows = columns > 1 ? static_cast<int>(heights.size()) / columns : 0;
  if (rows < 2 || static_cast<int>(heights.size()) != rows * columns)
    return Log::Error("A terrain needs two rows of heights of the same length at least", this);

  auto collider = GetComponent<TerrainCollider>();
  if (!collider) collider = gameObject->AddComponent<TerrainCollider>();
  collider->SetHeights(heights, columns, size);

  auto renderer = GetComponent<MeshRenderer>();
  if (!renderer) {
    renderer = gameObject->AddComponent<MeshRenderer>();
    renderer->SetMaterial(Resources::Load<Material>("paint"));
  }
  // The renderer's own copy, so that refilling it leaves a shared mesh alone.
  Mesh& mesh = *renderer->mesh();
  mesh.Clear();
  std::vector<std::uint32_t> triangles;
  for (int z = 0; z < rows; ++z) {
    for (int x = 0; x < columns; ++x) {
      const Vector3 place(size.x * static_cast<float>(x) / static_cast<float>(columns - 1),
                          size.y * heights[z * columns + x],
                          size.z * static_cast<float>(z) / static_cast<float>(rows - 1));
      mesh.vertices.push_back(place);
      Color color = layers.empty() ? Color::White : Color(0, 0, 0, 1);
      const std::vector<float> weights = CoverAt(transform->Position() + place);
      for (std::size_t i = 0; i < layers.size(); ++i) {
        const float weight = weights.empty() ? (i == 0 ? 1.f : 0.f) : weights[i];
        color.r += layers[i].color.r * weight;
        color.g += layers[i].color.g * weight;
        color.b += layers[i].color.b * weight;
      }
      mesh.colors.push_back(Color32(color));
      // Each cell is written at its far corner, once its four vertices are there. With 3 columns,
      // corner 4 gives the triangles 0, 3, 4 and 0, 4, 1, clockwise from above.
      if (x == 0 || z == 0) continue;
      const auto corner = static_cast<std::uint32_t>(z * columns + x);
      const auto below = corner - static_cast<std::uint32_t>(columns);
      triangles.insert(triangles.end(), {below - 1, corner - 1, corner, below - 1, corner, below});
    }
  }
  mesh.SetTriangles(std::move(triangles));
  mesh.RecalculateNormals();
  mesh.Changed();
}

}  // namespace engine

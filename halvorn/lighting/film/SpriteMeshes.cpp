/*
 * Keeps one set of grid meshes for each number of corners and builds it again when another size is
 * asked for or a mesh has been destroyed. Callers that take turns with different sizes therefore
 * rebuild on each call, and a list got earlier changes under its holder.
 */
#include "halvorn/lighting/film/SpriteMeshes.h"

#include <algorithm>

namespace halvorn {

template <int corners>
const std::vector<Ref<Mesh>>& SpriteMeshCache<corners>::GetMeshes(int width, int height) {
  if (HasMeshes() && size_->x == width && size_->y == height) return *meshes_;
  Release();
  *size_ = {width, height};
  // Quads have kMost = 65000 / 6 = 10833, so a grid of 200 by 100 gives meshes of 10833 and 9167
  // cells.
  for (int first = 0; first < width * height; first += kMost)
    meshes_->push_back(BuildMesh(std::min(width * height - first, kMost), first, width, height));
  return *meshes_;
}

template <int corners>
bool SpriteMeshCache<corners>::HasMeshes() {
  return !meshes_->empty() &&
         std::ranges::all_of(*meshes_, [](const auto& mesh) { return !!mesh; });
}

template <int corners>
void SpriteMeshCache<corners>::Release() {
  for (const Ref<Mesh>& mesh : *meshes_) Object::Destroy(mesh);
  meshes_->clear();
}

template <int corners>
Ref<Mesh> SpriteMeshCache<corners>::BuildMesh(int count, int first, int width, int height) {
  const Ref<Mesh> mesh = new Mesh;
  std::vector<std::uint32_t> triangles;
  for (int cell = first; cell < first + count; ++cell) {
    // In a grid 5 wide and 5 high, cell 7 is column 2 of row 1, at (0.4, 0.2).
    const Vector2 place(static_cast<float>(cell % width) / static_cast<float>(width),
                        static_cast<float>(cell / width) / static_cast<float>(height));
    const auto corner = static_cast<std::uint32_t>(mesh->vertices.size());
    for (int i = 0; i < corners; ++i) {
      mesh->vertices.emplace_back(place.x * 2 - 1, place.y * 2 - 1, 1);
      mesh->uv.emplace_back(i % 2, i / 2);
      mesh->uv2.push_back(place);
    }
    // Corners run as a strip: a quad is 0 1 2 and 1 2 3, which wind opposite ways.
    for (std::uint32_t i = 0; i < corners - 2; ++i)
      triangles.insert(triangles.end(), {corner + i, corner + i + 1, corner + i + 2});
  }
  mesh->SetTriangles(std::move(triangles));
  mesh->Changed();
  return mesh;
}

// The bodies are in this file, so each number of corners in use has to be named here to link.
template class SpriteMeshCache<3>;
template class SpriteMeshCache<4>;

}  // namespace halvorn

/*
 * Collects triangles that share no vertices, so each keeps its own flat normal, and copies them
 * into a new mesh.
 */
#include "halvorn/util/motion/TriangleListBuilder.h"

#include "engine/graphics/shapes/Mesh.h"

namespace halvorn {

void TriangleListBuilder::AddTriangle(Vector3 a, Vector3 b, Vector3 c, Vector3 normal) {
  const auto first = static_cast<std::uint32_t>(vertices_.size());
  vertices_.insert(vertices_.end(), {a, b, c});
  normals_.insert(normals_.end(), 3, normal);
  triangles_.insert(triangles_.end(), {first, first + 1, first + 2});
}

void TriangleListBuilder::AppendReversed() {
  // Counted beforehand because the loop lengthens the list. Swapping two corners turns (0, 1, 2)
  // into (0, 2, 1), which faces the other way with the same vertices and normals.
  const std::size_t count = triangles_.size();
  for (std::size_t i = 0; i < count; i += 3)
    triangles_.insert(triangles_.end(), {triangles_[i], triangles_[i + 2], triangles_[i + 1]});
}

Ref<Mesh> TriangleListBuilder::ToMesh() const {
  const Ref<Mesh> mesh = new Mesh;
  mesh->vertices = vertices_;
  mesh->normals = normals_;
  mesh->SetTriangles(triangles_);
  mesh->Changed();
  return mesh;
}

}  // namespace halvorn

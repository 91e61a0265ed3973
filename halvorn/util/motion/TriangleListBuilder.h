#pragma once

#include <cstdint>
#include <vector>

#include "engine/base/Tracked.h"
#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace engine {
class Mesh;
}

namespace halvorn {

/// Puts a mesh together from single flat triangles.
class TriangleListBuilder {
 public:
  /// Clockwise as seen from the front.
  void AddTriangle(Vector3 a, Vector3 b, Vector3 c, Vector3 normal);
  /// Gives each triangle there is a back, lit like its front.
  void AppendReversed();
  Ref<Mesh> ToMesh() const;

  const std::vector<std::uint32_t>& Triangles() const { return triangles_; }

 private:
  std::vector<Vector3> vertices_, normals_;
  std::vector<std::uint32_t> triangles_;  ///< three vertices each
};
using TriangleMeshBuilder = TriangleListBuilder;

}  // namespace halvorn

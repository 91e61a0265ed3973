#pragma once

#include <vector>

#include "engine/base/Static.h"
#include "engine/graphics/Graphics.h"
#include "engine/graphics/shapes/Mesh.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Meshes with a sprite for each cell of a grid, whose corners a shader moves apart: `uv` is the
/// corner, `uv2` the cell. Shared by all; whoever needs none any more releases them.
template <int corners>
class SpriteMeshCache {
 public:
  static constexpr int kMost = 65000 / (3 * (corners - 2));  ///< in a mesh: 16 bits count its lists

  static const std::vector<Ref<Mesh>>& GetMeshes(int width, int height);
  static bool HasMeshes();
  static void Release();

 private:
  static Ref<Mesh> BuildMesh(int count, int first, int width, int height);

  static inline Static<std::vector<Ref<Mesh>>> meshes_;
  static inline Static<Vector2Int> size_;
};

using QuadMeshCache = SpriteMeshCache<4>;
using TriangleMeshCache = SpriteMeshCache<3>;

}  // namespace halvorn

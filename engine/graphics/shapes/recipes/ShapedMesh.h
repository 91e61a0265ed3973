#pragma once

#include <compare>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/graphics/shapes/Mesh.h"
#include "engine/graphics/shapes/recipes/ClosedMesh.h"
#include "engine/graphics/shapes/recipes/MeshRecipe.h"

namespace engine {

/// A colour as a recipe asks for it.
struct Hue {
  std::string name;
  float alpha = 1;  ///< below 1 it glows
  bool isLighter = false;
  std::string beside = {};  ///< of a bevel: the colour of the faces that it lies between

  auto operator<=>(const Hue&) const = default;
};

/// The vertices that wear each colour, so that a new key of the palette needn't shape them anew.
using Coats = std::map<Hue, std::vector<std::uint32_t>>;

/// What the parts of a recipe are worked out to: all of a mesh but its colours, which the palette
/// decides. Everything here can be done on any thread.
struct ShapedMesh {
  std::vector<Vector3> vertices, normals;
  std::vector<Vector4> tangents;
  std::vector<Vector2> uv, uv2;
  std::vector<SubMesh> subMeshes;
  std::vector<BlendShape> blendShapes;
  Coats coats;

  /// Corners that meet in the mesh may lie apart in `bent`, or the other way round; the triangles
  /// are the same ones.
  void AddBlendShape(const std::string& name, const ShapedMesh& bent);
  /// Exchanges all lists with those of a mesh.
  void Exchange(Mesh& mesh);
};

/// Gives the parts of a mesh that another one uses, or throws std::invalid_argument.
using FindParts = std::function<const std::vector<MeshPart>&(const std::string& name)>;

/// Throws std::invalid_argument when they can't be built.
ShapedMesh ShapeParts(const std::vector<MeshPart>& parts, const FindParts& find);

/// How a body is painted.
struct Paint {
  Hue color, bevel;
  int slot = 0;
  float shard = 0;
};
ShapedMesh ShapeBody(const ClosedMesh& solid, const Paint& paint);

/// Goes through all bodies of a recipe, those of the meshes that it uses too. Tells of each once,
/// with all places where it stands. Round ones get so many sides at most.
using VisitBody =
    std::function<void(const ClosedMesh&, const std::vector<Matrix4x4>&, const Paint&)>;
constexpr int kMostSides = 1000;
void VisitBodies(const std::vector<MeshPart>& parts, const FindParts& find, const VisitBody& visit,
                 int sides = kMostSides);

}  // namespace engine

#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Matrix4x4.h"
#include "engine/base/Shapes.h"
#include "engine/scene/Object.h"

namespace engine {

class Mesh;
struct DeviceMesh;

enum class MeshTopology { Triangles, Lines, Points };
enum class IndexFormat { UInt16, UInt32 };
enum class PrimitiveType { Cube, Sphere, Capsule, Cylinder, Plane, Quad };

/// The bones that move a vertex; weights add up to 1.
struct BoneWeight {
  int bones[4] = {};
  float weights[4] = {};
};

/// A part of a mesh that is drawn with a material of its own.
struct SubMesh {
  MeshTopology topology = MeshTopology::Triangles;
  std::vector<std::uint32_t> indices;
};

/// Offsets that a skinned mesh adds by a weight of 0 to 100.
struct BlendShape {
  std::string name;
  std::vector<Vector3> vertices, normals;  ///< as many as the mesh has vertices; normals may miss
};

/// One sub-mesh of a merge, and where it goes.
struct CombineInstance {
  Ref<Mesh> mesh;
  int subMesh = 0;
  Matrix4x4 transform = Matrix4x4::Identity;
};

/// A shape. Its lists may be written freely; call Changed afterwards. Front faces turn clockwise.
class Mesh : public Asset {
 public:
  std::vector<Vector3> vertices;
  // Each of these is as long as `vertices`, or empty.
  std::vector<Vector3> normals;
  std::vector<Vector4> tangents;  ///< w is the side of the bitangent, 1 or -1
  std::vector<Vector2> uv, uv2;
  std::vector<Color32> colors;  ///< alpha below 1 glows, as recipes/MeshRecipe.h has it
  std::vector<BoneWeight> boneWeights;

  std::vector<Matrix4x4> bindposes;  ///< from the mesh into each bone
  std::vector<BlendShape> blendShapes;
  std::vector<SubMesh> subMeshes;
  Bounds bounds;

  /// Must follow writes to the lists: what is drawn and the bounds are brought up to date. With
  /// `keepBounds` those set by hand stay.
  void Changed(bool keepBounds = false);
  /// The same if only `colors` have been written to: whoever knows the shape needn't look again.
  void Repainted() { ++version_; }
  /// Goes up with every change.
  std::uint32_t Version() const { return version_; }
  std::uint32_t ShapeVersion() const { return shapeVersion_; }

  /// Makes it empty, for refilling.
  void Clear();

  int SubMeshCount() const { return static_cast<int>(subMeshes.size()); }
  /// Of one sub-mesh, which is made when missing.
  void SetTriangles(std::vector<std::uint32_t> indices, int subMesh = 0) {
    SetIndices(std::move(indices), MeshTopology::Triangles, subMesh);
  }
  void SetIndices(std::vector<std::uint32_t> indices, MeshTopology topology, int subMesh = 0);
  /// Empty when the sub-mesh is missing or has no triangles.
  const std::vector<std::uint32_t>& Triangles(int subMesh = 0) const;
  /// What its vertices need; chosen by itself.
  IndexFormat GetIndexFormat() const {
    return vertices.size() > 0xffff ? IndexFormat::UInt32 : IndexFormat::UInt16;
  }

  void RecalculateBounds() { bounds = BoundsOf(vertices); }
  static Bounds BoundsOf(std::span<const Vector3> points);
  /// Smooth where triangles share vertices, hard where they don't.
  void RecalculateNormals();

  /// Writes the parts into this mesh: all as one sub-mesh, or one sub-mesh each. Lists that only
  /// some have are filled up with zeros, colours with white.
  void Combine(std::span<const CombineInstance> parts, bool mergeSubMeshes = true);

  /// Empty when sound; else what is wrong with its lists.
  std::string Fault() const;

  /// One of the plain shapes, one unit in size (capsule and cylinder two high, the plane ten wide).
  static Ref<Mesh> Primitive(PrimitiveType type);

  void OnLoaded() override { Changed(); }

  Ref<Object> owner;  ///< the renderer that has copied it for itself
  /// What the graphics device keeps of it.
  mutable std::shared_ptr<DeviceMesh> device;

 private:
  std::uint32_t version_ = 0, shapeVersion_ = 0;

  TYPE(Mesh, Asset)
};

}  // namespace engine

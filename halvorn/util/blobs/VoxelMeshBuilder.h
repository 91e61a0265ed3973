#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/base/Shapes.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Mesh;
}

namespace halvorn {

class BlobBoneNode;
class BlobPiece;
class BlobPieceLink;
class BlobPieceSet;
struct CaseEntry;

/// Lays a texture on a shape as if it were thrown on it along a plane.
struct UvProjection {
  Vector3 uAxis = Vector3::Right;
  Vector3 vAxis = Vector3::Up;
  Vector3 offset;

  Vector2 At(Vector3 p) const {
    return {Vector3::Dot(uAxis, offset + p), Vector3::Dot(vAxis, offset + p)};
  }
};

/// Where in a field of densities the surface lies, and how it is drawn.
struct SurfaceSettings {
  float isoLevel = 0.15f;
  bool flip = false;  ///< inside out
  UvProjection uv{};
};

/// Points a voxel apart, in a box and at least one voxel around it. Listed x first and z last.
struct VoxelGrid {
  Vector3Int size;  ///< points along each axis
  std::vector<Vector3> positions;

  VoxelGrid() = default;
  /// Throws a length_error when they would be too many, or have no size.
  VoxelGrid(const Bounds& bounds, float voxelSize);
};

/// A ball whose density falls from `weight` at its centre to 0 at its radius.
struct BlobSphere {
  Vector3 center;
  float radius = 0;
  float weight = 1;  ///< below 0 it takes away from the others
};

/// What blob meshes are built with.
struct BlobSettings {
  SurfaceSettings surface;
  float voxelSize = 0.2f;
  bool autoVoxelSize = false;          ///< chooses the size by `quality`
  float quality = 0.2f;                ///< share of the most voxels there may be, 0 to 1
  std::optional<Bounds> customBounds;  ///< instead of a box around all pieces
  Ref<BlobPieceLink> piecePrefab;      ///< copied for each piece; empty objects if none
};

struct BlobBuild {
  std::string error;  ///< empty when all went well; else the mesh has no surface
  Ref<Mesh> mesh;
  std::vector<Ref<Transform>> bones;  ///< of a skinned one, as its bind poses are listed
};

/// Makes surfaces out of densities by marching cubes. Grid points are listed as in VoxelGrid.
struct VoxelMeshBuilder {
  static constexpr int MaxVoxels = 1000000;
  static constexpr int MaxVertices = 300000;  ///< throws when a surface needs as many

  /// A new mesh. Densities that lie on the surface are moved off it, in the caller's list.
  static Ref<Mesh> BuildFromDensityGrid(Vector3Int size, std::span<const Vector3> positions,
                                        std::span<float> densities,
                                        const SurfaceSettings& settings);

  /// Fills a mesh with the surface around the balls; the two strongest ones hold each vertex, and
  /// their places in the list are its bones.
  static void BuildBlobMesh(Mesh& mesh, const Bounds& bounds, float voxelSize,
                            std::span<const BlobSphere> spheres, const SurfaceSettings& settings);

  /// Both also make an object for each piece below `parent`; these stay there whatever happens.
  static BlobBuild BuildSkinned(BlobBoneNode& root, Ref<Transform> boneRoot,
                                const BlobSettings& settings);
  static BlobBuild BuildStatic(const BlobPieceSet& pieces, Ref<Transform> parent,
                               const BlobSettings& settings);

  /// How dense a ball is at some way from its centre.
  static float Falloff(Vector3 offset, float radius, float weight);
  /// The voxels of which `quality` times MaxVoxels fill a box.
  static float VoxelSizeFor(Vector3 boxSize, float quality);
  /// By the corners that are inside; see CubeCases.h.
  static const std::array<CaseEntry, 256>& CaseTable();
};

/// Stands on the object that is copied for each piece of a blob, and is told which one that is.
class BlobPieceLink : public Behaviour {
 public:
  Ref<BlobPiece> Piece() const { return piece_; }
  virtual void SetPiece(Ref<BlobPiece> piece) { piece_ = piece; }

 private:
  Ref<BlobPiece> piece_;

  TYPE(BlobPieceLink, Behaviour)
};

}  // namespace halvorn

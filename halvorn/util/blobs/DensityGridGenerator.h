#pragma once

#include <vector>

#include "engine/base/Matrix4x4.h"
#include "halvorn/util/blobs/VoxelMeshGenerator.h"

namespace engine {
class MeshCollider;
class MeshRenderer;
}  // namespace engine

namespace halvorn {

class DensityGridGenerator;

enum class DensityShapeKind { Sphere, Box };

/// What a brush adds to a grid of densities, or takes away.
struct DensityShape {
  float falloff = 0.1f;  ///< from its surface inwards, until it counts in full; 0 is a hard edge
  float amount = 1;      ///< below 0 it carves
  Matrix4x4 toShapeSpace{};               ///< from the space of the generator
  float radius = 0.5f;                    ///< of a sphere
  Vector3 halfExtents{0.5f, 0.5f, 0.5f};  ///< of a box
  DensityShapeKind kind = DensityShapeKind::Sphere;

  void Apply(DensityGridGenerator& grid) const;

 private:
  float WeightAt(Vector3 p) const;
};

/// Grows the surface in a box of densities. The box and the voxels are read when the grid is built.
class DensityGridGenerator : public VoxelMeshGenerator {
 public:
  Ref<MeshRenderer> meshFilter;    ///< found on this object when empty
  Ref<MeshCollider> meshCollider;  ///< gets the same mesh; may be none

  // Of every grid point, x first and z last.
  std::vector<Vector3> positions;
  std::vector<float> densities;     ///< 0 to 1
  std::vector<float> interiorMask;  ///< 0 on the faces of the grid, which closes the surface
  int sizeX = 0, sizeY = 0, sizeZ = 0;
  bool gridDirty = true;  ///< builds the grid anew before the next mesh

  void Generate() override;
  Ref<Mesh> SharedMesh() const override;
  void SetSharedMesh(Ref<Mesh> mesh) override;
  /// Empty, with an error in the log, when the box holds too many voxels.
  void RebuildGrid();

 protected:
  void OnDrawGizmos() override;
  /// The grid is new and all densities are 0.
  virtual void FillDensities() {}

 private:
  Ref<MeshRenderer> Filter() const;

  TYPE(DensityGridGenerator, VoxelMeshGenerator)
};

/// A volume that the brushes below it fill and carve.
class ShapeDensityGenerator : public DensityGridGenerator {
 public:
  bool recordShapes = true;  ///< so that they are there again when the grid is built anew
  std::vector<DensityShape> shapes;

  /// Each grows the mesh anew. Half extents and radius are in the space of the brush.
  void AddBox(const Transform& brush, Vector3 halfExtents, float amount, float falloff);
  void AddSphere(const Transform& brush, float radius, float amount, float falloff);
  void ReapplyShapes();
  void Rebuild();
  void ClearShapes() { shapes.clear(); }

 protected:
  void FillDensities() override { ReapplyShapes(); }

 private:
  void Add(const Transform& brush, DensityShape shape);

  TYPE(ShapeDensityGenerator, DensityGridGenerator)
};

}  // namespace halvorn

#pragma once

#include "engine/base/Shapes.h"
#include "halvorn/util/blobs/VoxelMeshBuilder.h"

namespace halvorn {

/// Throws a texture on a blob along its own z axis. The texture's lower left corner lies here.
class UvProjector : public Behaviour {
 public:
  float width = 1, height = 1;  ///< metres that the texture covers

 protected:
  void OnDrawGizmos() override;

  TYPE(UvProjector, Behaviour)
};

/// Base of what grows its mesh in the scene, out of densities on a grid.
class VoxelMeshGenerator : public Behaviour {
 public:
  float voxelSize = 0.2f;                      ///< metres, in the space of this object
  bool autoVoxelSize = false;                  ///< chooses it by `quality`
  float quality = 0.2f;                        ///< 0 to 1; 1 is a million voxels
  Ref<UvProjector> uvProjector;                ///< none: the texture lies on x and y, a metre wide
  float isoLevel = 0.15f;                      ///< the density at which the surface lies
  bool flipNormals = false;                    ///< to be seen from inside
  Bounds bounds{Vector3::Zero, {10, 10, 10}};  ///< what is sampled, in the space of this object

  virtual void Generate() = 0;
  virtual Ref<Mesh> SharedMesh() const = 0;
  virtual void SetSharedMesh(Ref<Mesh> mesh) = 0;

  float VoxelSize() const;  ///< always above 0
  UvProjection GetUvProjection() const;

 protected:
  void OnDestroy() override;

  SurfaceSettings GetSurface() const { return {isoLevel, flipNormals, GetUvProjection()}; }
  /// Shows a new mesh, which it owns, in place of the one before.
  void Show(Ref<Mesh> mesh);

 private:
  Ref<Mesh> made_;

  TYPE(VoxelMeshGenerator, Behaviour)
};

}  // namespace halvorn

/*
 * Holds what mesh-growing components share: a usable voxel size, a texture projection in the
 * object's own space, and the ownership of the mesh on show.
 */
#include "halvorn/util/blobs/VoxelMeshGenerator.h"

#include <limits>

#include "engine/graphics/Gizmos.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace halvorn {

DESCRIBE(UvProjector, FIELDS(width, height))
DESCRIBE(VoxelMeshGenerator,
         FIELDS(voxelSize, autoVoxelSize, quality, uvProjector, isoLevel, flipNormals, bounds),
         CALLS(Generate))

void UvProjector::OnDrawGizmos() {
  constexpr float kDeep = 15;  // metres: it goes on for ever
  Gizmos::matrix = transform->LocalToWorld();
  Gizmos::DrawWireCube({width / 2, height / 2, 0}, {width, height, kDeep});
}

float VoxelMeshGenerator::VoxelSize() const {
  // Zero or a negative size becomes the smallest positive float, so the result can stand below a
  // division.
  return Mathf::Max(voxelSize, std::numeric_limits<float>::denorm_min());
}

UvProjection VoxelMeshGenerator::GetUvProjection() const {
  if (!uvProjector) return {};
  // Each axis is divided by the metres covered: a width of 4 gives a vector of length 0.25. The
  // floor of 0.001 keeps a width of 0 from dividing by zero.
  const Transform& plane = *uvProjector->transform;
  return {
      transform->InverseTransformDirection(plane.Right()) / Mathf::Max(uvProjector->width, 0.001f),
      transform->InverseTransformDirection(plane.Up()) / Mathf::Max(uvProjector->height, 0.001f),
      -transform->InverseTransformPoint(plane.Position())};
}

void VoxelMeshGenerator::Show(Ref<Mesh> mesh) {
  // The new mesh goes in first, so that the old one is no longer on show when it is destroyed.
  SetSharedMesh(mesh);
  Destroy(made_);
  made_ = mesh;
}

void VoxelMeshGenerator::OnDestroy() { Destroy(made_); }

}  // namespace halvorn

/*
 * Keeps the enabled volumes in a plain list and in one shared octree, which answers what may be
 * seen within some planes and a box. Bounds, inverse matrix and change count are taken together
 * from the transform, so UpdateIfMoved can tell cheaply whether the tree must be told of a move.
 */
#include "halvorn/lighting/beams/VolumetricDensityVolume.h"

#include <algorithm>

#include "engine/base/Sort.h"
#include "engine/graphics/Gizmos.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/Describe.h"

namespace halvorn {

ENUM(DensityShape, Even, Soft, Layer, Ball)
ENUM(DensityBlend, Add, TakeAway)
DESCRIBE(VolumetricDensityVolume, FIELDS(blendMode, shape, density))

static std::vector<VolumetricDensityVolume*> enabledVolumes;

const std::vector<VolumetricDensityVolume*>& VolumetricDensityVolume::All() {
  return enabledVolumes;
}

VolumetricDensityVolume::Tree& VolumetricDensityVolume::Octree() {
  static Tree tree(Vector3::Zero, 10, 0, 1);
  return tree;
}

// The bounds come first, as the tree files the volume by them.
void VolumetricDensityVolume::OnEnable() {
  UpdateBounds();
  enabledVolumes.push_back(this);
  octreeEntry_ = Octree().Add(this, bounds_.Min(), bounds_.Max());
}

void VolumetricDensityVolume::OnDisable() {
  std::erase(enabledVolumes, this);
  Octree().Remove(this);
  octreeEntry_.reset();
}

void VolumetricDensityVolume::UpdateBounds() {
  bounds_ = Transformed({Vector3::Zero, Vector3::One}, transform->LocalToWorld());
  worldToLocal_ = transform->WorldToLocal();
  seenChange_ = transform->ChangeCount();
}

// Meant for an enabled volume: Move needs the entry that OnEnable got and OnDisable drops.
void VolumetricDensityVolume::UpdateIfMoved() {
  if (transform->ChangeCount() == seenChange_) return;
  UpdateBounds();
  Octree().Move(octreeEntry_, bounds_.Min(), bounds_.Max());
}

void VolumetricDensityVolume::ListWithin(std::span<const Plane> planes, const Bounds& box,
                                         std::vector<VolumetricDensityVolume*>& found) {
  Octree().Shrink();
  Octree().Query(planes, box.Min(), box.Max(), found);
  // One that grows out of nothing has no size at first, and would be everywhere.
  std::erase_if(found, [](const auto* it) { return it->worldToLocal_ == Matrix4x4::Zero; });
  // Goes by the order of DensityShape, so volumes of one shape stand next to each other: Soft,
  // Even, Soft becomes Even, Soft, Soft.
  InsertionSort(found, [](const auto* a, const auto* b) { return a->shape < b->shape; });
}

void VolumetricDensityVolume::OnDrawGizmos() {
  if (this == enabledVolumes.front()) Octree().DrawGizmos();
  Gizmos::color = {0.992f, 0.749f, 0.592f};
  Gizmos::matrix = transform->LocalToWorld();
  Gizmos::DrawWireCube(Vector3::Zero, Vector3::One);
}

}  // namespace halvorn

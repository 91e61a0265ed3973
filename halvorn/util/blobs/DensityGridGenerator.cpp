/*
 * Keeps a grid of densities, lets shapes raise or lower them, and has VoxelMeshBuilder turn them
 * into a mesh for display and collision. RebuildGrid lays out the points and zeroes the densities
 * before FillDensities replays the recorded shapes. Add writes one more shape into the same grid
 * and calls Generate. The arrays run in parallel, one entry for each grid point.
 */
#include "halvorn/util/blobs/DensityGridGenerator.h"

#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/graphics/Gizmos.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(DensityGridGenerator, FIELDS(meshFilter, meshCollider), CALLS(RebuildGrid))
DESCRIBE(ShapeDensityGenerator, FIELDS(recordShapes), CALLS(Rebuild, ClearShapes))

// ---- Shapes

void DensityShape::Apply(DensityGridGenerator& grid) const {
  for (std::size_t i = 0; i < grid.positions.size(); ++i) {
    const float weight = WeightAt(toShapeSpace.MultiplyPoint3x4(grid.positions[i]));
    // The sum is clamped after each shape, so their order counts: filling twice and carving once
    // at full weight leaves 0, not 1.
    if (weight > 0)
      grid.densities[i] =
          Mathf::Clamp01(weight * amount + grid.densities[i]) * grid.interiorMask[i];
  }
}

float DensityShape::WeightAt(Vector3 p) const {
  // Testing the falloff first keeps a hard edge from dividing by 0.
  const auto fade = [this](float depth) {
    return depth <= 0 ? 0 : falloff > 0 ? Mathf::Clamp01(depth / falloff) : 1;
  };
  if (kind == DensityShapeKind::Sphere) return fade(radius - p.Magnitude());
  // The product rounds edges and corners: halfway through the falloff on two sides gives 0.5 * 0.5
  // = 0.25.
  return fade(halfExtents.x - Mathf::Abs(p.x)) * fade(halfExtents.y - Mathf::Abs(p.y)) *
         fade(halfExtents.z - Mathf::Abs(p.z));
}

// ---- Grids

Ref<MeshRenderer> DensityGridGenerator::Filter() const {
  return meshFilter ? meshFilter : GetComponent<MeshRenderer>();
}
Ref<Mesh> DensityGridGenerator::SharedMesh() const { return Filter()->sharedMesh(); }
void DensityGridGenerator::SetSharedMesh(Ref<Mesh> mesh) { Filter()->SetSharedMesh(mesh); }

void DensityGridGenerator::RebuildGrid() {
  const float voxel =
      autoVoxelSize ? VoxelMeshBuilder::VoxelSizeFor(bounds.Size(), quality) : voxelSize;
  VoxelGrid grid;
  try {
    grid = VoxelGrid(bounds, voxel);
  } catch (const std::length_error& tooFine) {
    // The grid stays empty and gridDirty is still cleared below, so later calls to Generate give
    // an empty mesh without trying again.
    Log::Error(tooFine.what(), this);
  }
  positions = std::move(grid.positions);
  sizeX = grid.size.x;
  sizeY = grid.size.y;
  sizeZ = grid.size.z;

  const auto isInner = [](int at, int size) { return at > 0 && at < size - 1; };
  interiorMask.clear();
  for (int z = 0; z < sizeZ; ++z)
    for (int y = 0; y < sizeY; ++y)
      for (int x = 0; x < sizeX; ++x)
        interiorMask.push_back(isInner(x, sizeX) && isInner(y, sizeY) && isInner(z, sizeZ));
  // Positions, mask and zeroed densities must be ready here, as the shapes read and write all
  // three.
  densities.assign(positions.size(), 0);
  FillDensities();
  gridDirty = false;
}

void DensityGridGenerator::Generate() {
  if (gridDirty) RebuildGrid();
  // The builder may raise some of these densities slightly, and the grid keeps the changed values.
  const Ref<Mesh> mesh = VoxelMeshBuilder::BuildFromDensityGrid({sizeX, sizeY, sizeZ}, positions,
                                                                densities, GetSurface());
  Show(mesh);
  if (meshCollider) meshCollider->SetSharedMesh(mesh);
}

// ---- Volumes

void ShapeDensityGenerator::AddBox(const Transform& brush, Vector3 halfExtents, float amount,
                                   float falloff) {
  Add(brush, {.falloff = falloff,
              .amount = amount,
              .halfExtents = halfExtents,
              .kind = DensityShapeKind::Box});
}

void ShapeDensityGenerator::AddSphere(const Transform& brush, float radius, float amount,
                                      float falloff) {
  Add(brush, {.falloff = falloff, .amount = amount, .radius = radius});
}

void ShapeDensityGenerator::Add(const Transform& brush, DensityShape shape) {
  // This replays the recorded shapes, so it has to come before the new one is recorded, or that
  // one would count twice.
  if (gridDirty) RebuildGrid();
  // Read from right to left: generator to world, then world to brush. A later move of either
  // doesn't change a recorded shape.
  shape.toShapeSpace = brush.WorldToLocal() * transform->LocalToWorld();
  shape.Apply(*this);
  if (recordShapes) shapes.push_back(shape);
  Generate();
}

void ShapeDensityGenerator::ReapplyShapes() {
  // Adds to whatever the grid holds; RebuildGrid calls it on zeroed densities, so that amounts
  // don't pile up.
  for (const DensityShape& shape : shapes) shape.Apply(*this);
}

void ShapeDensityGenerator::Rebuild() {
  // Shapes that were not recorded are lost here.
  RebuildGrid();
  Generate();
}

void DensityGridGenerator::OnDrawGizmos() {
  Gizmos::matrix = transform->LocalToWorld();
  Gizmos::DrawWireCube(bounds.center, bounds.Size());
}

}  // namespace halvorn

/*
 * Builds surfaces from density grids and from balls and checks that they are closed, face outwards
 * and have usable normals and bone weights. Volume means something only for a closed mesh, so the
 * tests ask HoleIn first. PointsOf lists the grid points in the same order as the densities, and
 * the two must stay in step.
 */
#include "halvorn/util/blobs/VoxelMeshBuilder.h"

#include <gtest/gtest.h>

#include <map>

#include "engine/World.h"
#include "engine/base/Text.h"
#include "engine/graphics/shapes/Mesh.h"
#include "halvorn/util/blobs/BlobPiece.h"

namespace halvorn {
namespace {

/// Empty when each side of a triangle is the side of exactly one other that turns the same way.
std::string HoleIn(const Mesh& mesh) {
  // Without triangles the loops below would find nothing to complain about.
  if (mesh.Triangles().empty()) return "There is no surface";
  // Sides keep their direction: triangle 0, 1, 2 gives 0-1, 1-2 and 2-0, and its neighbour across
  // the first must give 1-0. Only indices are compared, so vertices doubled at one place count as
  // a hole.
  std::map<std::pair<std::uint32_t, std::uint32_t>, int> sides;
  const auto& triangles = mesh.Triangles();
  for (std::size_t i = 0; i < triangles.size(); i += 3)
    for (std::size_t k = 0; k < 3; ++k) ++sides[{triangles[i + k], triangles[i + (k + 1) % 3]}];
  for (const auto& [side, count] : sides) {
    const auto other = sides.find({side.second, side.first});
    if (count != 1 || other == sides.end())
      return Text("Between ", side.first, " and ", side.second);
  }
  return {};
}

/// Above 0 when the front faces are outside.
float Volume(const Mesh& mesh) {
  // Adds up the signed tetrahedra between the origin and each triangle; what lies outside a closed
  // mesh cancels out.
  float volume = 0;
  const auto& triangles = mesh.Triangles();
  const auto at = [&](std::size_t i) { return mesh.vertices[triangles[i]]; };
  for (std::size_t i = 0; i < triangles.size(); i += 3)
    volume += Vector3::Dot(at(i), Vector3::Cross(at(i + 1), at(i + 2))) / 6;
  return volume;
}

std::vector<Vector3> PointsOf(Vector3Int size) {
  std::vector<Vector3> points;
  // x runs fastest, then y, then z, so a point has the index x + size.x * (y + size.y * z).
  for (int z = 0; z < size.z; ++z)
    for (int y = 0; y < size.y; ++y)
      for (int x = 0; x < size.x; ++x) points.emplace_back(Vector3Int(x, y, z));
  return points;
}

TEST(VoxelMeshBuilder, ClosesEveryPairOfNeighbouringCells) {
  const World world;  // frees the meshes
  // Two cells side by side have 12 corners; all around them is outside.
  for (const Vector3Int inner : {Vector3Int(3, 2, 2), Vector3Int(2, 3, 2), Vector3Int(2, 2, 3)}) {
    const Vector3Int size = inner + Vector3Int(2, 2, 2);
    const std::vector<Vector3> points = PointsOf(size);
    // Each bit switches one of the 12 inner points, which makes 4095 patterns in each direction. 0
    // is left out, as it has no surface.
    for (int corners = 1; corners < 1 << 12; ++corners) {
      std::vector<float> densities;
      int bit = 0;
      for (const Vector3 p : points) {
        const bool outer =
            p.x == 0 || p.y == 0 || p.z == 0 || p.x > inner.x || p.y > inner.y || p.z > inner.z;
        // bit moves on only at inner points, because && skips its right side at outer ones; this
        // keeps bits and inner points paired.
        densities.push_back(!outer && corners >> bit++ & 1 ? 1 : 0);
      }
      const auto mesh = VoxelMeshBuilder::BuildFromDensityGrid(size, points, densities, {0.5f});
      ASSERT_EQ(HoleIn(*mesh), "") << inner.x << inner.y << inner.z << " corners " << corners;
      ASSERT_GT(Volume(*mesh), 0) << inner.x << inner.y << inner.z << " corners " << corners;
      // Otherwise over 12000 meshes would pile up until the world ends.
      Object::DestroyImmediate(mesh);
    }
  }
}

TEST(VoxelMeshBuilder, TurnsASurfaceInsideOut) {
  const Vector3Int size(3, 3, 3);
  const std::vector<Vector3> points = PointsOf(size);
  for (const bool flip : {false, true}) {
    // Made anew for each pass, as the builder writes the moved value back. Index 13 is the middle
    // point: 1 + 3 * (1 + 3 * 1).
    std::vector<float> densities(27);
    densities[13] = 0.5f;  // right on the surface: it has to be moved inside
    const auto mesh = VoxelMeshBuilder::BuildFromDensityGrid(size, points, densities,
                                                             {.isoLevel = 0.5f, .flip = flip});
    EXPECT_FLOAT_EQ(densities[13], 0.501f);
    EXPECT_EQ(HoleIn(*mesh), "");
    EXPECT_EQ(Volume(*mesh) < 0, flip);
  }
}

TEST(VoxelMeshBuilder, HoldsEachVertexByItsTwoStrongestBalls) {
  const BlobSphere spheres[] = {{{-0.5f, 0, 0}, 1}, {{0.5f, 0, 0}, 1}, {{0, 1, 0}, 0.6f, -1}};
  Mesh mesh;
  VoxelMeshBuilder::BuildBlobMesh(mesh, {{}, {3, 2, 2}}, 0.1f, spheres, {0.15f});

  EXPECT_EQ(mesh.Fault(), "");
  EXPECT_EQ(HoleIn(mesh), "");
  for (std::size_t i = 0; i < mesh.vertices.size(); ++i) {
    const BoneWeight& weight = mesh.boneWeights[i];
    EXPECT_FLOAT_EQ(weight.weights[0] + weight.weights[1], 1);
    EXPECT_GE(weight.weights[0], weight.weights[1]);
    if (std::abs(mesh.vertices[i].x) < 0.11f) continue;  // as near to one as to the other
    EXPECT_EQ(weight.bones[0], mesh.vertices[i].x < 0 ? 0 : 1) << mesh.vertices[i].x;
  }
}

TEST(VoxelMeshBuilder, PointsTheNormalsOfABallStraightOutwards) {
  // The centre lies off the grid, so symmetry can't help. A face 0.05 wide spans about 1.4 degrees
  // of a ball of radius 2, too much for flat face normals to stay within 0.2.
  const BlobSphere ball{{0.013f, 0.02f, 0.007f}, 2};
  Mesh mesh;
  VoxelMeshBuilder::BuildBlobMesh(mesh, {{}, {4, 4, 4}}, 0.05f, {&ball, 1}, {0.15f});
  ASSERT_FALSE(mesh.vertices.empty());
  for (std::size_t i = 0; i < mesh.vertices.size(); ++i)
    ASSERT_LT(Vector3::Angle(mesh.normals[i], mesh.vertices[i] - ball.center), 0.2f);
}

TEST(VoxelMeshBuilder, RefusesTooManyVoxels) {
  World world;
  const Ref<GameObject> parent = world.Create();
  BlobPieceSet pieces;
  pieces.AddPiece({}, 0, 1);
  BlobSettings settings;
  const auto isRefused = [&](Vector3 size, float voxelSize) {
    settings.customBounds = Bounds({}, size);
    settings.voxelSize = voxelSize;
    return !VoxelMeshBuilder::BuildStatic(pieces, parent->transform, settings).error.empty();
  };
  EXPECT_FALSE(isRefused({100, 100, 100}, 1));
  EXPECT_TRUE(isRefused({101, 100, 100}, 1));
  // Held in 32 bits, this count would wrap to 0 and pass as small.
  EXPECT_TRUE(isRefused({2048, 2048, 1024}, 1));  // 2 to the power of 32
  // Sides thinner than a voxel must not bring the count down to 0.
  EXPECT_TRUE(isRefused({1e9f, 0.5f, 0.5f}, 1));
  EXPECT_TRUE(isRefused({1, 1, 1}, 0));
}

}  // namespace
}  // namespace halvorn

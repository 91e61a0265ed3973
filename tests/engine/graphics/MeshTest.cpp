/*
 * Checks how meshes are made, combined and found faulty. ExpectOutwards compares the turning of
 * triangles with their normals and serves the tests of primitives and of combined meshes, whose
 * bounds and sub-meshes are then compared with values worked out by hand. The last test feeds in
 * broken data and reads the message of Fault.
 */
#include "engine/graphics/shapes/Mesh.h"

#include <gtest/gtest.h>

namespace engine {
namespace {

/// Every triangle of a sound shape faces the way its normals point.
void ExpectOutwards(const Mesh& mesh) {
  EXPECT_EQ(mesh.Fault(), "");
  const auto& triangles = mesh.Triangles();
  // Without triangles the loop below would pass without having checked anything.
  ASSERT_FALSE(triangles.empty());
  for (std::size_t i = 0; i < triangles.size(); i += 3) {
    const Vector3 a = mesh.vertices[triangles[i]], b = mesh.vertices[triangles[i + 1]],
                  c = mesh.vertices[triangles[i + 2]];
    const Vector3 normals = mesh.normals[triangles[i]] + mesh.normals[triangles[i + 1]] +
                            mesh.normals[triangles[i + 2]];
    // A triangle without area gives 0 and fails as well.
    EXPECT_GT(Vector3::Dot(Vector3::Cross(b - a, c - a), normals), 0) << mesh.Name() << " " << i;
  }
}

TEST(Mesh, PrimitivesFaceOutwards) {
  const std::pair<PrimitiveType, Vector3> sizes[] = {
      {PrimitiveType::Cube, {1, 1, 1}},    {PrimitiveType::Sphere, {1, 1, 1}},
      {PrimitiveType::Capsule, {1, 2, 1}}, {PrimitiveType::Cylinder, {1, 2, 1}},
      {PrimitiveType::Plane, {10, 0, 10}}, {PrimitiveType::Quad, {1, 1, 0}}};
  for (const auto& [type, size] : sizes) {
    const Ref<Mesh> mesh = Mesh::Primitive(type);
    ExpectOutwards(*mesh);
    EXPECT_LT(Vector3::Distance(mesh->bounds.Size(), size), 1e-5f) << mesh->Name();
  }
}

TEST(Mesh, CombinesPartsWhereTheyGo) {
  const Ref<Mesh> cube = Mesh::Primitive(PrimitiveType::Cube);
  // The first cube spans 1.5 to 2.5 in x, the second -1.5 to 1.5 in z, which gives the bounds
  // below.
  const CombineInstance parts[] = {
      {cube, 0, Matrix4x4::Translate({2, 0, 0})},
      {cube, 0, Matrix4x4::Scale({-1, 1, 3})},  // mirrored: still faces outwards
      {{}, 0, Matrix4x4::Identity},             // a lost one is left out
  };
  Mesh both;
  both.Combine(parts);
  ExpectOutwards(both);
  EXPECT_EQ(both.vertices.size(), 2 * cube->vertices.size());
  EXPECT_EQ(both.bounds, Bounds::MinMax({-0.5f, -0.5f, -1.5f}, {2.5f, 0.5f, 1.5f}));

  // Kept apart, the parts get a sub-mesh each; the lost one leaves no empty third.
  both.Combine(parts, false);
  EXPECT_EQ(both.SubMeshCount(), 2);
}

/// Else each material of a room would carry all of it along, and be drawn wherever one looks.
TEST(Mesh, CombinesOnlyWhatThePartsShow) {
  const Ref<Mesh> cube = Mesh::Primitive(PrimitiveType::Cube);
  const CombineInstance sides[] = {{cube, 0, Matrix4x4::Identity},
                                   {cube, 0, Matrix4x4::Translate({9, 0, 0})}};
  Mesh apart;
  apart.Combine(sides, false);
  apart.colors.assign(apart.vertices.size(), {255, 0, 0, 255});
  apart.colors.back() = {0, 0, 255, 255};

  Mesh one;
  // Takes the second cube alone and moves it back from x = 9, so it must match a single cube; the
  // blue last vertex shows that colours come along.
  const CombineInstance second[] = {{&apart, 1, Matrix4x4::Translate({-9, 0, 0})}};
  one.Combine(second);
  ExpectOutwards(one);
  EXPECT_EQ(one.bounds, cube->bounds);
  EXPECT_EQ(one.vertices, cube->vertices);
  EXPECT_EQ(one.colors.back(), apart.colors.back());
}

TEST(Mesh, FaultNamesWhatIsWrong) {
  Mesh mesh;
  mesh.vertices = {{0, 0, 0}, {0, 1, 0}, {1, 0, 0}};
  mesh.SetTriangles({0, 1, 3});
  EXPECT_EQ(mesh.Fault(), "sub-mesh 0 uses vertex 3 of 3");
  // The bad index is still there: wrong counts are named first.
  mesh.normals = {Vector3::Up};
  EXPECT_EQ(mesh.Fault(), "1 normals for 3 vertices");
}

}  // namespace
}  // namespace engine

/*
 * Checks the mesh tools on small scenes of cubes and on meshes written by hand. AddCube places the
 * sources for combining and baking, and the tests count the merged vertices, 24 to a cube, to see
 * which sources went in. Combined groups and destroyed objects are looked at after World::Step.
 * The smoothing tests read normals back out of vertex colours.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "halvorn/util/MeshBakeBatch.h"
#include "halvorn/util/MeshCombiner.h"
#include "halvorn/util/NormalSmoother.h"
#include "halvorn/util/objects/HierarchyUtility.h"

namespace halvorn {
namespace {

// Every cube sits at 1 on its parent's x axis, so cubes below one parent coincide and their merged
// mesh has the same centre.
Ref<MeshRenderer> AddCube(Ref<Transform> parent, std::vector<Ref<Material>> materials) {
  const auto cube = GameObject::Create("Cube", parent)->AddComponent<MeshRenderer>();
  cube->transform->SetLocalPosition({1, 0, 0});
  cube->SetSharedMesh(Mesh::Primitive(PrimitiveType::Cube));
  cube->SetMaterials(std::move(materials));
  return cube;
}

TEST(MeshCombiner, DrawsAGroupOfOneMaterialByItself) {
  World world;
  const Ref<Material> paint = new Material;
  const auto group = world.Create<MeshCombiner>({7, 0, 0});
  const auto cube = AddCube(group->transform, {paint});
  cube->shadowCastingMode = ShadowCastingMode::Off;
  AddCube(group->transform, {paint});
  const auto hidden = AddCube(group->transform, {paint});
  hidden->SetEnabled(false);
  world.Step();

  const auto merged = group->GetComponent<MeshRenderer>();
  EXPECT_EQ(merged->sharedMaterial(), paint);
  EXPECT_EQ(merged->shadowCastingMode, ShadowCastingMode::Off);
  EXPECT_EQ(merged->sharedMesh()->vertices.size(), 48u);
  // The first cube fills indices 0 to 35, so index 36 starts the second, whose vertices are
  // shifted by the 24 before them.
  EXPECT_EQ(merged->sharedMesh()->Triangles()[36], 24u);
  // This is in the group's own space; in the world the centre is at x = 8, as the group stands at
  // 7.
  EXPECT_EQ(merged->sharedMesh()->bounds.center, Vector3(1, 0, 0));
  EXPECT_FALSE(cube->enabled());
}

TEST(MeshCombiner, MakesAnObjectForEachOfSeveralMaterials) {
  World world;
  const Ref<Material> paint = new Material, glass = new Material;
  const auto group = world.Create<MeshCombiner>();
  AddCube(group->transform, {paint, glass});  // with a single sub-mesh, drawn twice
  AddCube(group->transform, {paint});
  world.Step();

  EXPECT_FALSE(group->GetComponent<MeshRenderer>());
  ASSERT_EQ(group->transform->ChildCount(), 4);
  // Children 0 and 1 are the source cubes. Paint is on both (2 * 24 = 48) and glass on one (24);
  // either may come first.
  for (const int child : {2, 3}) {
    const auto merged = group->transform->GetChild(child)->GetComponent<MeshRenderer>();
    EXPECT_EQ(merged->sharedMesh()->vertices.size(), merged->sharedMaterial() == paint ? 48u : 24u);
  }
}

TEST(NormalSmoother, PointsAllVerticesOfACornerTheSameWay) {
  World world;
  const auto smoother = world.Create<NormalSmoother>();
  const auto renderer = smoother->gameObject->AddComponent<MeshRenderer>();
  renderer->SetSharedMesh(Mesh::Primitive(PrimitiveType::Cube));
  const Ref<Mesh> cube = renderer->mesh();
  for (const auto& [mode, length] :
       {std::pair(SmoothNormalLength::One, 1.0f), std::pair(SmoothNormalLength::Even, 0.866f)}) {
    smoother->mode = mode;
    smoother->Apply();
    for (std::size_t i = 0; i < cube->vertices.size(); ++i) {
      const Color color = cube->colors[i];
      // Undoes the packing of -1..1 into 0..1. With 8 bits a channel each axis can be off by
      // 1/255, about 0.007 over all three, which the limit of 0.01 still admits.
      const Vector3 normal(color.r * 2 - 1, color.g * 2 - 1, color.b * 2 - 1);
      EXPECT_LT(Vector3::Distance(normal, cube->vertices[i].Normalized() * length), 0.01f);
    }
  }
}

TEST(NormalSmoother, KeepsTheWayAcrossASharpEdge) {
  World world;
  const Vector3 way = Vector3(9, 1, 4).Normalized(), side = Vector3(-1, 9, 0).Normalized();
  Mesh blade;
  blade.vertices = {{}, {}};
  // side is at right angles to way (-9 + 9 + 0 = 0), so the normals lean about 79 degrees to
  // either side of it. Their mean points along way but is only about 0.2 long; stored at that
  // length, rounding could turn it by more than the one degree allowed.
  blade.normals = {(way + side * 5).Normalized(), (way - side * 5).Normalized()};
  world.Create<NormalSmoother>()->SmoothNormalsToColors(blade);
  const Color color = blade.colors[0];
  const Vector3 normal(color.r * 2 - 1, color.g * 2 - 1, color.b * 2 - 1);
  EXPECT_LT(Vector3::Angle(normal, way), 1);
}

TEST(HierarchyUtility, DestroysChildrenAndLeavesEdges) {
  World world;
  const Ref<GameObject> parent = world.Create();
  const Ref<GameObject> child = GameObject::Create("Child", parent->transform);
  HierarchyUtility::DestroyChildren(*parent->transform);
  EXPECT_EQ(parent->transform->ChildCount(), 0);
  world.Step();
  EXPECT_FALSE(child);
  EXPECT_TRUE(parent);

  Mesh quad;
  quad.vertices.resize(4);
  quad.SetTriangles({0, 1, 2, 0, 2, 3});
  HierarchyUtility::ConvertToLines(quad);
  EXPECT_EQ(quad.subMeshes[0].topology, MeshTopology::Lines);
  // Each triangle gives its three sides in turn, so the diagonal 0-2 that both share is there
  // twice.
  EXPECT_EQ(quad.subMeshes[0].indices,
            (std::vector<std::uint32_t>{0, 1, 1, 2, 2, 0, 0, 2, 2, 3, 3, 0}));
}

TEST(MeshBakeBatch, MergesWhatLooksTheSame) {
  World world;
  const Ref<Material> paint = new Material, glass = new Material;
  const auto parent = world.Create("Room", {5, 0, 0})->transform;
  const auto cube = AddCube(parent, {paint}), mirrored = AddCube(parent, {paint}),
             alone = AddCube(parent, {glass}), shadowless = AddCube(parent, {paint});
  mirrored->transform->SetLocalScale({-1, 1, 1});
  shadowless->shadowCastingMode = ShadowCastingMode::Off;

  MeshBakeBatch batch;
  // cube is handed in twice but counts once, or there would be 72 vertices. alone has no partner
  // of its material and shadowless differs in its shadows, so both stay as they are.
  batch.AddRenderers({cube, mirrored, alone, shadowless, cube});
  const auto merged = batch.Bake(true, parent);
  ASSERT_EQ(merged.size(), 1u);
  const Mesh& mesh = *merged[0]->sharedMesh();
  EXPECT_EQ(mesh.vertices.size(), 48u);
  for (std::size_t i = 0; i < mesh.Triangles().size(); i += 3) {
    const auto corner = [&](int k) { return mesh.vertices[mesh.Triangles()[i + k]]; };
    // A scale of -1 reverses the order of the corners; unless the bake turns it back, the mirrored
    // faces point against their normals.
    const Vector3 front = Vector3::Cross(corner(1) - corner(0), corner(2) - corner(0));
    EXPECT_GT(Vector3::Dot(front, mesh.normals[mesh.Triangles()[i]]), 0) << "seen from outside";
  }
  EXPECT_EQ(merged[0]->bounds().center, cube->transform->Position());
  world.Step();
  EXPECT_FALSE(cube);
  EXPECT_TRUE(alone);
  EXPECT_TRUE(shadowless);
}

TEST(MeshBakeBatch, LeavesNoHoleWhereOnlyAPartIsMerged) {
  World world;
  const Ref<Material> paint = new Material, glass = new Material;
  const auto parent = world.Create("Room")->transform;
  const auto both = AddCube(parent, {paint, glass}), other = AddCube(parent, {paint});
  // Gives glass a sub-mesh of its own. It has no partner to merge with, but baking takes the whole
  // renderer away, so glass needs a mesh as well as paint.
  both->mesh()->subMeshes.push_back(both->sharedMesh()->subMeshes[0]);
  MeshBakeBatch batch;
  batch.AddRenderers({both, other});
  EXPECT_EQ(batch.Bake(true, parent).size(), 2u);
}

TEST(VertexColourMeshBaker, KeepsColours) {
  World world;
  const Ref<Material> paint = new Material;
  paint->SetColor(Color(1, 0, 0));
  const auto cube = AddCube(world.Create("Room")->transform, {paint});
  VertexColourMeshBaker baker;
  baker.AddRenderer(cube);
  // Here true switches the source off, where MeshBakeBatch destroys it. The merged object lasts
  // until Clear.
  const auto merged = baker.Bake(true);
  EXPECT_EQ(merged->GetComponent<MeshRenderer>()->sharedMesh()->colors[0], Color32(255, 0, 0));
  EXPECT_TRUE(merged->isStatic) << "or cloth looks plainer than the walls beside it";
  EXPECT_FALSE(cube->enabled());
  baker.Clear();
  world.Step();
  EXPECT_FALSE(merged);
}

}  // namespace
}  // namespace halvorn

/*
 * Grows skinned and static blob meshes and fills a volume with brushes. The generators stand away
 * from the origin and are turned, so a mix-up of local and world space shows. Renderers and
 * brushes are put in place before World::Step, which brings the first build; later builds are
 * asked for with Generate or Rebuild. Each kind of generator is also given a voxel size too small
 * to handle, to see what it leaves behind.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "halvorn/util/blobs/BlobMeshGenerator.h"
#include "halvorn/util/blobs/DensityBrush.h"
#include "halvorn/util/blobs/DensityGridGenerator.h"

namespace halvorn {
namespace {

Ref<BlobBone> AddBall(Ref<Transform> parent, Vector3 at, float radius, const char* name) {
  const Ref<GameObject> ball = GameObject::Create(name, parent);
  ball->transform->SetLocalPosition(at);
  const auto bone = ball->AddComponent<BlobBone>();
  bone->radius = radius;
  return bone;
}

/// A limb of three balls along x, and a fourth that hangs on no bone.
template <class Generator>
Ref<Generator> MakeLimb(World& world) {
  const auto generator = world.Create<Generator>({5, 0, 0});
  generator->transform->SetEulerAngles({0, 90, 0});
  // The generated skeleton goes below this object, apart from the balls that shape the limb, so
  // its child count tells whether old bones were left behind.
  generator->boneRoot = GameObject::Create("Bones", generator->transform)->transform;
  generator->rootBone = AddBall(generator->transform, {}, 1, "Hip");
  const auto knee = AddBall(generator->rootBone->transform, {1, 0, 0}, 1, "Knee");
  AddBall(knee->transform, {1, 0, 0}, 1, "Foot");
  const Ref<GameObject> loose = GameObject::Create("Loose", generator->rootBone->transform);
  AddBall(loose->transform, {-1, 0, 0}, 1, "Lost");
  return generator;
}

TEST(SkinnedBlobMeshGenerator, GrowsASkinThatFollowsItsBones) {
  World world;
  const auto limb = MakeLimb<SkinnedBlobMeshGenerator>(world);
  const auto skin = limb->skinnedRenderer = limb->gameObject->AddComponent<SkinnedMeshRenderer>();
  world.Step();

  ASSERT_EQ(skin->bones.size(), 3u);
  ASSERT_TRUE(skin->sharedMesh);
  Mesh baked;
  skin->BakeMesh(baked);
  // In the pose it was built in, skinning must change nothing: each bone's bind pose cancels its
  // transform.
  for (std::size_t i = 0; i < baked.vertices.size(); ++i)
    ASSERT_LT(Vector3::Distance(baked.vertices[i], skin->sharedMesh->vertices[i]), 1e-4f);
  EXPECT_NEAR(baked.bounds.Max().x, 2.6f, 0.05f);

  // The foot's bone sits in the knee.
  skin->bones[2]->Rotate(limb->transform->Forward(), 90, true);
  skin->BakeMesh(baked);
  // The turn about the knee at x = 1 takes the foot from (2, 0, 0) to (1, 1, 0); with 0.6 of
  // surface around it, as in 2.6 above, the top is at 1.6.
  EXPECT_NEAR(baked.bounds.Max().y, 1.6f, 0.05f);

  const Ref<Mesh> before = skin->sharedMesh;
  limb->Generate();
  world.Step();
  EXPECT_FALSE(before);
  EXPECT_EQ(limb->boneRoot->ChildCount(), 1);

  // The copy brings copied bones along, and its own build has to replace them instead of adding a
  // second skeleton.
  const auto copy = Object::Instantiate(limb);
  world.Step();
  EXPECT_EQ(copy->boneRoot->ChildCount(), 1);

  limb->voxelSize = 0.001f;  // more than it can grow
  limb->Generate();
  world.Step();
  // A failed build leaves the old mesh and bones in use, so they can't be torn down before the new
  // size is known to work.
  EXPECT_TRUE(skin->sharedMesh && skin->bones[2]);
  EXPECT_EQ(limb->boneRoot->ChildCount(), 1);
}

TEST(StaticBlobMeshGenerator, KeepsItsMeshWhenItCantGrow) {
  World world;
  const auto limb = MakeLimb<StaticBlobMeshGenerator>(world);
  limb->meshFilter = limb->gameObject->AddComponent<MeshRenderer>();
  world.Step();
  EXPECT_EQ(limb->Pieces().Count(), 3);  // also the one below an object without a bone
  const Ref<Mesh> mesh = limb->SharedMesh();
  ASSERT_TRUE(mesh);

  LogCapture log;
  limb->voxelSize = 0.001f;
  limb->Generate();
  EXPECT_FALSE(limb->LastError().empty());
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
  EXPECT_EQ(limb->SharedMesh(), mesh);
}

TEST(UvProjector, LaysTheCornerOfItsTextureWhereItIs) {
  World world;
  const auto volume = world.Create<ShapeDensityGenerator>({3, 0, 0});
  volume->transform->SetEulerAngles({0, 90, 0});
  const Ref<GameObject> post = world.Create("Post", {1, 2, 3});  // elsewhere in the scene
  const auto projector =
      GameObject::Create("Texture", post->transform)->AddComponent<UvProjector>();
  projector->transform->SetLocalPosition({1, 1, 0});
  volume->uvProjector = projector;
  // Projector and volume share no parent and are turned differently, so the point goes by way of
  // the world, (2, 3, 3), into the volume's space, where it must get UV 0.
  const Vector3 corner = volume->transform->InverseTransformPoint(projector->transform->Position());
  EXPECT_LT(volume->GetUvProjection().At(corner).Magnitude(), 1e-5f);
}

TEST(ShapeDensityGenerator, IsFilledAndCarvedByBrushes) {
  World world;
  const auto volume = world.Create<ShapeDensityGenerator>({3, 0, 0});
  volume->gameObject->AddComponent<MeshRenderer>();
  const auto rock = GameObject::Create("Rock", volume->transform)->AddComponent<BoxDensityBrush>();
  rock->halfExtents = {20, 1, 1};  // sticks out of the volume
  const auto hole =
      GameObject::Create("Hole", volume->transform)->AddComponent<SphereDensityBrush>();
  hole->subtract = true;
  world.Step();

  EXPECT_EQ(volume->sizeX, 52);
  // 52 points lie 0.2 apart: 51 * 0.2 = 10.2, from -5.2 to 5.
  EXPECT_NEAR(volume->positions.front().x, -5.2f, 1e-4f);
  EXPECT_NEAR(volume->positions.back().x, 5, 1e-4f);
  const auto densityAt = [&](Vector3 p) {
    for (std::size_t i = 0; i < volume->positions.size(); ++i)
      if (Vector3::Distance(volume->positions[i], p) < 0.01f) return volume->densities[i];
    // No grid point is there; -1 equals no expected density, so the check fails.
    return -1.0f;
  };
  EXPECT_FLOAT_EQ(densityAt({0, 0, 0}), 0);
  EXPECT_FLOAT_EQ(densityAt({2, 0, 0}), 1);
  EXPECT_FLOAT_EQ(densityAt({0.8f, 0, 0}), 0);
  EXPECT_FLOAT_EQ(densityAt({5, 0, 0}), 0);  // closed at the faces of the volume
  EXPECT_LT(volume->SharedMesh()->bounds.Max().x, 5);

  const std::vector<float> densities = volume->densities;
  // Gives the same densities again: the brushes don't work on top of the last result.
  volume->Rebuild();
  EXPECT_EQ(volume->densities, densities);

  LogCapture log;
  volume->voxelSize = 1e-4f;
  volume->Rebuild();
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
  // After a refusal the volume has an empty mesh, where the blob generators keep their last one.
  EXPECT_TRUE(volume->SharedMesh()->vertices.empty());
}

}  // namespace
}  // namespace halvorn

/*
 * Checks the helpers for layers, raycasts, colliders, mean positions and delayed calls, and the
 * cache that keeps a renderer's look. Each test sets up a small World and goes through it in
 * order, with later expectations building on the layers, materials or calls left by earlier ones.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "halvorn/Layers.h"
#include "halvorn/util/objects/RendererStateCache.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {
namespace {

using Utility = SceneObjectUtility;

TEST(SceneObjectUtility, SetsLayersWhereItMay) {
  World world;
  LogCapture log;
  const auto root = world.Create();
  const auto arm = GameObject::Create("Arm", root->transform);
  const auto hand = GameObject::Create("Hand", arm->transform);
  const auto layers = [&] { return std::array{root->layer, arm->layer, hand->layer}; };
  using Layers = std::array<int, 3>;

  // Layer 31 is refused with a single log line, and nothing in the tree changes.
  Utility::SetLayerRecursive(root, 31);
  EXPECT_EQ(layers(), (Layers{0, 0, 0}));
  EXPECT_EQ(log.Lines().size(), 1u);
  // The third argument names a layer to leave alone, here the one that all three are on.
  Utility::SetLayerRecursive(root, 5, 0);
  EXPECT_EQ(layers(), (Layers{0, 0, 0}));
  hand->layer = 5;
  // The fourth argument picks the only layer to be changed, and -1 leaves none out. The search
  // goes on below objects that don't match, or it would never get to the hand.
  Utility::SetLayerRecursive(root, 7, -1, 5);
  EXPECT_EQ(layers(), (Layers{0, 0, 7}));
  arm->layer = 9;
  // An object on the layer left out shields all that is below it: the hand is on 7 and would
  // otherwise become 3.
  Utility::SetLayerRecursive(root, 3, 9);
  EXPECT_EQ(layers(), (Layers{3, 9, 7}));

  EXPECT_TRUE(Utility::IsInLayerMask(root, ~0));
  EXPECT_FALSE(Utility::IsInLayerMask(root, 1 << 4));
  // Layer 31 belongs to no mask, even one with all bits set.
  root->layer = 31;
  EXPECT_FALSE(Utility::IsInLayerMask(root, ~0));
}

TEST(SceneObjectUtility, FindsWhatStandsInTheWay) {
  World world;
  const auto wall = world.Create<BoxCollider>({0, 0, 5});
  const auto cloud = world.Create<BoxCollider>({0, 0, 2});
  // The cloud is nearer than the wall, so the result tells whether triggers were skipped.
  cloud->SetTrigger(true);
  wall->gameObject->layer = Layer::SolidDetail;
  const Ray ray({0, 0, 0}, Vector3::Forward);
  EXPECT_EQ(Utility::RaycastNearestSolid(ray, 10, ~0, true).collider, wall);
  EXPECT_EQ(Utility::RaycastNearestSolid(ray, 10, ~0, false).collider, cloud);
  RaycastHit fallback;
  // No hit within 3 could have this distance, so it must come from the fallback.
  fallback.distance = 77;
  EXPECT_EQ(Utility::RaycastNearestSolid(ray, 3, ~0, true, fallback).distance, 77);

  EXPECT_TRUE(Utility::IsLineBlocked({0, 0, 0}, {0, 0, 9}));
  EXPECT_FALSE(Utility::IsLineBlocked({0, 0, 0}, {0, 0, 4}));
  // A line without length has no direction to cast in and counts as free.
  EXPECT_FALSE(Utility::IsLineBlocked({0, 0, 0}, {0, 0, 0}));
  // Without a mask of its own the check doesn't stop at this layer, though the wall still stands
  // there.
  wall->gameObject->layer = Layer::Obstacle;
  EXPECT_FALSE(Utility::IsLineBlocked({0, 0, 0}, {0, 0, 9}));

  std::vector<Utility::ColliderPair> pairs;
  Utility::IgnoreCollisions(wall->gameObject, cloud->gameObject, true, &pairs);
  EXPECT_EQ(pairs, (std::vector<Utility::ColliderPair>{{wall, cloud}}));
}

TEST(SceneObjectUtility, KnowsWhatIsInsideSomethingSolid) {
  World world;
  world.Spawn("modules/shaft/shaft");
  // Standing on a surface must not count, but being within it must: at x = 25 the gallery carries
  // what is at 14 and encloses what is at 11.4.
  const std::pair<Vector3, bool> cases[] = {
      {{25, 14, 0}, false},      // on its gallery
      {{25, 11.4f, 0}, true},    // in it
      {{25, -14, 27.7f}, true},  // in an arcade, which touches floor, gallery and wall
      {{17, -14, 27.7f}, false}};
  for (const auto& [place, isBuried] : cases)
    EXPECT_EQ(SceneObjectUtility::IsBuried(place), isBuried) << place.x << ' ' << place.y;
}

TEST(SceneObjectUtility, CountsMissingOnesInTheMean) {
  World world;
  // The empty reference adds nothing to the sum but is still counted: (2 + 0) / 2 = 1. An empty
  // list gives zero instead of a division by zero.
  const std::vector<Ref<Transform>> places = {world.Create("A", {2, 0, 0})->transform, {}};
  EXPECT_EQ(Utility::AveragePosition(places), Vector3(1, 0, 0));
  EXPECT_EQ(Utility::AveragePosition(std::vector<Ref<Transform>>()), Vector3::Zero);
}

// Plain calls add 1 and the call with a number adds 10, so the sum shows which of them have come.
struct Caller : Tracked {
  void Call() { heard += 1; }
  void CallWith(int value) { heard += value; }
  int heard = 0;
};

TEST(SceneObjectUtility, CallsLater) {
  World world;
  Caller caller;
  const auto host = world.Create<BoxCollider>();
  // A delay of 0 doesn't wait for a frame: the call comes before StartCoroutine returns.
  host->StartCoroutine(Utility::DelayRoutine(Bind<&Caller::Call>(&caller), 0));
  EXPECT_EQ(caller.heard, 1);
  host->StartCoroutine(Utility::NextFrameRoutine(Bind<&Caller::Call>(&caller)));
  host->StartCoroutine(Utility::DelayRoutineWithInt(Bind<&Caller::CallWith>(&caller), 10, 0.5f));
  EXPECT_EQ(caller.heard, 1);
  world.Step();
  EXPECT_EQ(caller.heard, 2);
  // Together with the step before, this is still short of the half second, which the next run
  // passes.
  world.Run(0.4f);
  EXPECT_EQ(caller.heard, 2);
  world.Run(0.2f);
  EXPECT_EQ(caller.heard, 12);
}

TEST(RendererStateCache, RemembersWhatWasTinted) {
  World world;
  const auto object = world.Create();
  const auto cache = object->AddComponent<RendererStateCache>();
  EXPECT_TRUE(cache->materials.empty());

  const Ref<Material> paint = new Material("lit");
  paint->SetColor(Color::Red);
  const auto renderer = object->AddComponent<MeshRenderer>();
  // The second slot is empty on purpose. The cache has to keep a place for it, with a default
  // colour, so that its lists still match the renderer's slots.
  renderer->SetMaterials({paint, {}});
  renderer->receiveShadows = true;
  // This must come before the tint, as it records what the renderer has at this moment.
  cache->Capture();
  Utility::SetMaterialColor(renderer, "color", Color::Blue);
  Utility::SetMaterialColor(renderer, "noSuchInput", Color::Green);
  // Tinting gives the renderer a material of its own, so the shared paint stays red for others.
  // The unknown input changes nothing.
  EXPECT_EQ(renderer->material()->color(), Color::Blue);
  EXPECT_EQ(paint->color(), Color::Red);
  EXPECT_EQ(cache->materials, (std::vector<Ref<Material>>{paint, {}}));
  EXPECT_EQ(cache->baseColours[0], Color::Red);
  EXPECT_EQ(cache->baseColours[1], Color());
  EXPECT_TRUE(cache->receiveShadows);
}

}  // namespace
}  // namespace halvorn

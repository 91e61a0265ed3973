/*
 * Checks how FrameworkUtility makes, removes and finds objects. Without an enabled FrameworkPool
 * in the scene, Instantiate and Destroy really create and destroy, and with one they hand the same
 * objects round by name. The first test runs through both in one long story, where each step
 * relies on what the steps before have left in the pool.
 */
#include "halvorn/util/objects/FrameworkUtility.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "halvorn/util/pools/FrameworkPool.h"

namespace halvorn {
namespace {

TEST(FrameworkUtility, ReusesObjectsWhereTheSceneHasAPool) {
  World world;
  const auto prefab = GameObject::CreatePrefab("Shard");
  const auto plain = FrameworkUtility::Instantiate(prefab);
  EXPECT_EQ(plain->Name(), "Shard(Clone)");

  const auto pool = world.Create<FrameworkPool>();
  // With both places taken, the third request below gets the object that has been out longest,
  // even while it is in use.
  pool->maxInstancesPerName = 2;
  const auto first = FrameworkUtility::Instantiate(prefab, {1, 0, 0});
  const auto second = FrameworkUtility::Instantiate(prefab, {2, 0, 0});
  EXPECT_NE(first, second);
  FrameworkUtility::Destroy(first, 1);
  first->SetName("Renamed");  // it is still the oldest
  EXPECT_EQ(FrameworkUtility::Instantiate(prefab, {3, 0, 0}), first);
  EXPECT_EQ(first->transform->Position(), Vector3(3, 0, 0));
  world.Run(1.5f);
  EXPECT_TRUE(first->activeSelf());  // the delay was that of its use before

  FrameworkUtility::Destroy(second, 1);
  // It was made before there was a pool and is really destroyed, while the second is only switched
  // off.
  FrameworkUtility::Destroy(plain);
  world.Run(1.5f);
  EXPECT_FALSE(second->activeSelf());
  EXPECT_FALSE(plain);
  FrameworkUtility::Destroy(second);  // once more
  world.Step();
  EXPECT_TRUE(second);

  const auto stray = world.Create("Pebble");  // the first so named: it is kept for the next
  FrameworkUtility::Destroy(stray);
  EXPECT_EQ(FrameworkUtility::Instantiate(GameObject::CreatePrefab("Pebble")), stray);

  // A disabled pool counts as none, so even an object that it has handed out is destroyed.
  pool->SetEnabled(false);
  FrameworkUtility::Destroy(first);
  world.Step();
  EXPECT_FALSE(first);
}

TEST(FrameworkUtility, FindsRelativesByName) {
  World world;
  const auto root = world.Create("Root")->transform;
  const auto arm = GameObject::Create("Left Arm", root)->transform;
  const auto hand = GameObject::Create("Hand", arm)->transform;
  // Case does not matter. The third argument lets inactive objects in, and the fourth accepts a
  // part of the name.
  EXPECT_EQ(FrameworkUtility::FindChildByName(root, "hand"), Ref(hand));
  EXPECT_EQ(FrameworkUtility::FindChildByName(root, "left", false, true), Ref(arm));
  EXPECT_FALSE(FrameworkUtility::FindChildByName(root, "left"));
  EXPECT_EQ(FrameworkUtility::FindParentByName(hand, "ROOT"), Ref(root));
  // The hand keeps its own active flag, but counts as inactive because its parent is.
  arm->gameObject->SetActive(false);
  EXPECT_FALSE(FrameworkUtility::FindChildByName(root, "hand"));
  EXPECT_TRUE(FrameworkUtility::FindChildByName(root, "hand", true));
  EXPECT_FALSE(FrameworkUtility::FindParentByName(hand, "root")) << "from an inactive one";
  EXPECT_TRUE(FrameworkUtility::FindParentByName(hand, "root", true));
  EXPECT_TRUE(FrameworkUtility::IsDescendantOf(hand, root));
  EXPECT_FALSE(FrameworkUtility::IsDescendantOf(root, root));
  EXPECT_EQ(FrameworkUtility::PositionHash({1, 2, 3}), 12300);
}

}  // namespace
}  // namespace halvorn

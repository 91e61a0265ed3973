/*
 * Checks followers that copy another transform, in a managed order or on their own in the late
 * update, and one that is pulled to its parent as a physical body. Each test builds a bare World
 * without a player and compares positions or speeds after single steps or short runs, since what
 * counts is when in a frame a follower moves.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/world/movers/TransformFollower.h"

namespace halvorn {
namespace {

TEST(Followers, FollowOneAnotherInOrder) {
  World world;
  world.Create<TransformFollowerManager>();
  const auto leader = world.Create("Leader");
  std::vector<Ref<TransformFollower>> row;
  for (int i = 0; i < 4; ++i) {
    row.push_back(world.Create<TransformFollower>());
    row[i]->useManager = true;
  }
  // Each follows the next one, which has to go first.
  for (int i = 0; i < 4; ++i) {
    row[i]->target = i < 3 ? row[i + 1]->transform : leader->transform;
    // The lowest order goes first: row[3], which follows the leader, has 0 and row[0] has 3. So
    // one step hands the leader's place down the whole row. In order of creation, row[0] would
    // copy a place that is still old.
    row[i]->order = 3 - i;
  }
  world.Step();
  leader->transform->SetPosition({1, 2, 3});
  world.Step();
  EXPECT_EQ(row[0]->transform->Position(), Vector3(1, 2, 3));
  // Cuts the row in the middle. row[3] must go on after the leader, while row[1] stays at the last
  // place it copied.
  Object::Destroy(row[2]->gameObject);
  world.Step();
  leader->transform->SetPosition({4, 5, 6});
  world.Run(0.1f);
  EXPECT_EQ(row[3]->transform->Position(), Vector3(4, 5, 6));
  EXPECT_EQ(row[1]->transform->Position(), Vector3(1, 2, 3)) << "whom it follows is gone";
}

/// Whoever rides a balloon would jerk against it.
TEST(Followers, GoAsEvenlyAsWhatTheyFollowIsSeen) {
  World world;
  const auto balloon = world.Create("Balloon");
  balloon->AddComponent<SmoothMotion>();
  const auto body = balloon->AddComponent<Rigidbody>();
  body->useGravity = false;
  body->SetVelocity({0, 6, 0});
  const auto rider = world.Create<TransformFollower>();
  rider->target = balloon->transform;
  rider->followInUpdate = false;
  rider->followInLateUpdate = true;
  world.Run(0.1f);
  for (int frame = 0; frame < 30; ++frame) {
    const float before = rider->transform->Position().y;
    // At 6 metres a second a frame of 1/150 second is worth 0.04 metres. A rider bound to the bare
    // steps of physics would stand still in one frame and jump in another.
    world.Step(1 / 150.f);
    if (frame > 5) {
      EXPECT_NEAR(rider->transform->Position().y - before, 6 / 150.f, 0.002f);
    }
  }
}

TEST(Followers, FloatAfterTheirParentMoreAndMoreEagerly) {
  World world;
  const auto parent = world.Create("Parent");
  const auto kite = world.Create("Kite");
  kite->transform->SetParent(parent->transform);
  kite->AddComponent<Rigidbody>()->useGravity = false;
  kite->AddComponent<ParentSpringFollower>()->maxPull = 20;
  const auto body = kite->GetComponent<Rigidbody>();
  world.Run(0.5f);
  EXPECT_EQ(body->Velocity(), Vector3::Zero) << "near enough";
  body->SetPosition({0, 0, -10});
  world.Run(0.5f);
  const float slow = body->Velocity().z;
  EXPECT_GT(slow, 0);
  world.Run(0.5f);
  // A constant pull would double the speed in twice the time. More than 2.5 times shows that the
  // pull itself has grown.
  EXPECT_GT(body->Velocity().z, 2.5f * slow);
}

}  // namespace
}  // namespace halvorn

/*
 * Puts a sleeping flyer into the dormant room next door to the player's and checks that it moves
 * along its path all the same. The fixture links two rooms, gives the body a target and a path of
 * two nodes, and steps the world once before the director looks for what it is to handle. The
 * tests then run the world and read the body's position or its isAsleep flag.
 */
#include "halvorn/level/rooms/LookAtDirector.h"

#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/flying/FlyingAgent.h"
#include "halvorn/level/rooms/Room.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {

class SleepingTraveller : public Arena {
 protected:
  Ref<Room> AddRoom(float x) {
    const auto room = world.Create<Room>({x, 0, 0});
    room->moduleVolume.size = ModuleSize::Large;
    return room;
  }

  Ref<LookAtDirector> director = world.Create<LookAtDirector>();
  Ref<Room> here = AddRoom(0), next = AddRoom(64);
  Ref<StunnableBody> body = world.Create<StunnableBody>({60, 5, 0});

  SleepingTraveller() {
    here->neighbours = {next};
    next->bodies = {body};
    next->dormant = true;
    body->tracker = body->gameObject->AddComponent<TargetTracker>();
    body->tracker->target = player->gameObject;
    body->flyingAgent = body->gameObject->AddComponent<FlyingAgent>();
    // From x 60 it is 20 m to the first node, then the way bends and goes 50 m along z.
    body->flyingAgent->path = {world.Create<NavNode>({40, 5, 0}),
                               world.Create<NavNode>({40, 5, 50})};
    body->flyingAgent->retargetRequested = true;  // it knows its way
    body->flyingAgent->maxSpeed = 10;
    body->isAsleep = true;
    world.Step();
    director->FindMatching();
  }
};

TEST_F(SleepingTraveller, GoesOnNextDoorToThePlayer) {
  world.Run(1);  // 10 m
  EXPECT_NEAR(body->transform->Position().x, 50, 0.5f);
  // Three seconds at 10 m/s make 30 m: 20 to the bend and the rest along z. What the bend costs is
  // why 9 is asked for and not 10.
  world.Run(2);
  EXPECT_NEAR(body->transform->Position().x, 41, 1);
  EXPECT_GT(body->transform->Position().z, 9);
}

TEST_F(SleepingTraveller, GoesRoundWhatStandsInACorner) {
  // Its middle is 2 m beside the second leg, so whoever cuts the corner widely runs into it.
  const Bounds pillar = Box({42, 5, 10}, {3, 20, 10})->WorldBounds();
  for (int frame = 0; frame < 4 * 60; ++frame) {
    world.Step();
    ASSERT_FALSE(pillar.Contains(body->transform->Position())) << "after " << frame << " frames";
  }
  EXPECT_GT(body->transform->Position().z, 15);
}

TEST_F(SleepingTraveller, WaitsBeforeAWayThatHasClosed) {
  const auto leaves = Box({50, 5, 0}, {0.8f, 10, 10});
  world.Run(2);
  // Two seconds would have brought it to x 40; it has to stop almost 2 m before the middle of the
  // leaves.
  EXPECT_NEAR(body->transform->Position().x, 51.9f, 0.5f);
  leaves->SetEnabled(false);
  world.Run(1);
  EXPECT_LT(body->transform->Position().x, 45);
}

TEST_F(SleepingTraveller, StaysWhereItIsWithoutATarget) {
  body->tracker->ClearTarget();
  world.Run(1);
  // Compared exactly, as nothing may move it even by a rounding error.
  EXPECT_EQ(body->transform->Position().x, 60);
}

/// It has flown there since the rooms counted who is in them.
TEST_F(SleepingTraveller, IsAwakeWhereThePlayerMaySeeIt) {
  // The path's node belongs to a third room and next doesn't list the body any more, yet the flag
  // has to follow next->dormant.
  const auto far = AddRoom(400);
  body->flyingAgent->path.front()->owner = far;
  next->bodies.clear();
  player->currentArea = here;
  next->dormant = false;
  body->isAsleep = false;
  world.Run(0.1f);
  EXPECT_FALSE(body->isAsleep);
  next->dormant = true;
  world.Run(0.1f);
  EXPECT_TRUE(body->isAsleep);
  body->flyingAgent->path.clear();
  next->dormant = false;
  world.Run(0.1f);
  EXPECT_FALSE(body->isAsleep);
}

}  // namespace halvorn

/*
 * Checks what becomes of the player when a PlayerArrivalPoint or a RandomDeviceTeleporter moves
 * him. Both act by being created: a test makes one, steps the world and then looks at his place,
 * his speed or whether he counts as out of play. Halls added to the level decide what is inside.
 */
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerArrivalPoint.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Arrival : public Arena {
 protected:
  /// Twenty metres long, wide and high.
  Ref<Room> Hall(Vector3 middle) {
    const auto hall = world.Create<Room>(middle);
    const auto space = hall->gameObject->AddComponent<BoxCollider>();
    space->SetSize({20, 20, 20});
    // Disabled, the box still gives the room its extent but is no solid block of 20 m in his way.
    space->SetEnabled(false);
    hall->volume = space;
    level->levelRooms.push_back(hall);
    return hall;
  }
};

TEST_F(Arrival, TakesThePlayerThereOnce) {
  auto point = world.Create<PlayerArrivalPoint>({10, 0.1f, 20});
  world.Step();
  EXPECT_LT(Vector3::Distance(Position(), {10, 0.1f, 20}), 0.1f);
  world.Step();
  // The point has removed itself after its work, so he is not fetched back later.
  EXPECT_FALSE(point);
}

TEST_F(Arrival, LetsHimRunOnButEndsHisFall) {
  player->motor->SetPosition({0, 80, 0});
  InputEvents::SetAction("MoveY");
  while (Position().y > 20) world.Step();
  ASSERT_LT(player->motor->Velocity().y, -30);
  world.Create<PlayerArrivalPoint>({0, 1, 50});
  world.Step(), world.Step();
  EXPECT_NEAR(player->motor->Velocity().y, 0, 2);
  EXPECT_GT(player->motor->Velocity().z, 5);
}

/// A Flea gets into gaps where he would be stuck for good.
TEST_F(Arrival, LeavesHimFreeToGo) {
  // The first two slabs leave a gap of 1 m, from z = 29.5 to 30.5. A point at 30 must put him out
  // before them, at 27.7, while one at 39.08, close to the face at 39.5, needs to shift him by
  // only 0.2 m.
  for (const float z : {29.f, 31.f, 40.f}) Box({0, 5, z}, {10, 10, 1});
  for (const auto& [place, end] : {std::pair{30.f, 27.7f}, {39.08f, 38.87f}}) {
    world.Create<PlayerArrivalPoint>({0, 0.42f, place});
    world.Run(0.5f);
    EXPECT_NEAR(Position().z, end, 0.25f);
    const float from = Position().x;
    Hold("MoveX", 0.5f);
    EXPECT_GT(Position().x, from + 1);
  }
}

/// What he has thrown into a hall can be set off from outside, and the other way round.
TEST_F(Arrival, BringsWhoIsOutsideBackIntoPlay) {
  const auto hall = Hall({0, 0, 50});
  player->SetActiveState(true);
  world.Create<PlayerArrivalPoint>({40, 0.1f, 0});
  world.Step();
  EXPECT_TRUE(player->outOfPlay) << "that is outside, too";
  world.Create<PlayerArrivalPoint>({0, 0.1f, 50});
  world.Step(), world.Step();
  EXPECT_FALSE(player->outOfPlay);
  EXPECT_EQ(player->GetCurrentRoom(), hall);
  world.Create<PlayerArrivalPoint>({40, 0.1f, 0});
  world.Step(), world.Step();
  EXPECT_TRUE(player->outOfPlay) << "nothing would hold him there";
}

/// As rounding leaves them: he would fly about in there without his weapons.
TEST_F(Arrival, KeepsHimInPlayInADoorBetweenHallsThatHardlyMeet) {
  Hall({0, 0, 40});
  // The first hall ends at z = 50 and this one begins at 50.00002, so the point at 50.00001 is in
  // neither. Floats of that size are about 0.000004 apart, fine enough to keep the gap.
  Hall({0, 0, 60.00002f});
  world.Create<PlayerArrivalPoint>({0, 0.1f, 50.00001f});
  world.Step(), world.Step();
  EXPECT_FALSE(player->outOfPlay);
}

TEST_F(Arrival, FindsAnyDoorThereIs) {
  world.Create<RandomDeviceTeleporter>();
  world.Step();
  EXPECT_LT(Position().Magnitude(), 0.1f) << "there is none";
  auto door = world.Create<InteractableDevice>({0, 0, 30});
  door->navNode = world.Create<NavNode>({0, 4, 30});
  world.Step();
  world.Create<RandomDeviceTeleporter>();
  world.Step();
  EXPECT_NEAR(Position().z, 30, 0.1f);
  // The node hangs at 4 m, but he has to arrive on the ground below it.
  EXPECT_LT(Position().y, 0.2f) << "on its sill";

  door = world.Create<InteractableDevice>({0, 0, 60});
  door->navNode = world.Create<NavNode>({0, 4, 60});
  world.Step();
  for (int use = 0; use < 8; ++use) {
    world.Create<RandomDeviceTeleporter>();
    world.Step();
    // He starts at 30, so even uses lead to 60 and odd ones back. A blind choice between two doors
    // would pass all eight with a chance of 1 in 256.
    EXPECT_NEAR(Position().z, use % 2 ? 30 : 60, 0.1f) << "he stood at the other one";
  }
}

}  // namespace
}  // namespace halvorn

/*
 * Plays out short scenes between the player and two kinds of mine: a burr, which lies where it is
 * put, and a stray, which flies after him. A test lays a mine, moves the player or the walls
 * about, lets the world run for some seconds and then looks at what is left. The handle from Lay
 * turns false once the mine has burst, so it tells of the burst itself, while IsHurt tells whether
 * the blast reached him.
 */
#include <algorithm>

#include "engine/animation/Animator.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Collider.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/hazards/HomingPhysicsObject.h"
#include "halvorn/level/rooms/Room.h"
#include "tests/halvorn/enemies/Hunted.h"

namespace halvorn {
namespace {

class Mine : public Hunted {
 protected:
  Ref<HomingPhysicsObject> Lay(const char* prefab, Vector3 place) {
    return world.Spawn(prefab, place)->GetComponent<HomingPhysicsObject>();
  }
  void GoTo(Vector3 place) { player->motor->SetPosition(place); }
};

/// One that lies gives time to get away, begins anew each time, and is put out by a stun.
TEST_F(Mine, BurstsOnlyBesideWhoStays) {
  world.Run(1);
  // Counted before the mine is laid, so that the last check finds whatever the mine or its burst
  // leaves behind.
  const std::size_t before = Object::FindObjectsOfType<MeshRenderer>().size();
  const auto mine = Lay("enemies/burr/burr", {0, 0, 12});
  world.Run(2);
  EXPECT_FALSE(mine->IsActive());
  // Two stays of 1.4 s would add up to 2.8 s if the first still counted when he comes back.
  for (int i = 0; i < 2; ++i) {
    GoTo({0, 0, 9});
    world.Run(1.4f);
    EXPECT_TRUE(mine && mine->IsActive());
    GoTo({0, 0, 0});
    world.Run(1);
    ASSERT_TRUE(mine);
    EXPECT_FALSE(mine->IsActive());
  }
  GoTo({0, 0, 9});
  world.Run(1);
  mine->GetComponent<StunnableBody>()->StunFor(3);
  // The stun has 0.5 s left after this, so the next 3 s leave the mine 2.5 s to burst in.
  world.Run(2.5f);
  EXPECT_TRUE(mine);
  EXPECT_FALSE(IsHurt());
  world.Run(3);
  EXPECT_FALSE(mine);
  EXPECT_TRUE(IsHurt());
  world.Run(8);
  EXPECT_EQ(Object::FindObjectsOfType<MeshRenderer>().size(), before);
}

/// They stayed half out.
TEST_F(Mine, DrawsItsSpikesInThoughItIsStunnedMeanwhile) {
  const auto mine = Lay("enemies/burr/burr", {0, 0, 3});
  world.Run(1);
  EXPECT_LT(mine->animator->GetFloat(HomingPhysicsObject::kCalm), 0.5f);
  GoTo({0, 0, -9});
  // Just long enough for the stun to catch the spikes on their way in; kCalm is 1 only when they
  // are fully drawn in.
  world.Run(0.1f);
  mine->GetComponent<StunnableBody>()->StunFor(0.5f);
  world.Run(2);
  EXPECT_EQ(mine->animator->GetFloat(HomingPhysicsObject::kCalm), 1);
}

/// It lies a hair below some floors, and they kept its blast from him.
TEST_F(Mine, BurstsAboveTheFloor) {
  // The top of this floor is at 0.02, so the mine at -0.01 lies 3 cm below it.
  Box({0, 0.01f, 0}, {20, 0.02f, 20});
  Lay("enemies/burr/burr", {0, -0.01f, 2});
  world.Run(3);
  EXPECT_TRUE(IsHurt());
}

TEST_F(Mine, LiesQuietWhileHePassesBehindAWallOrAboveIt) {
  const auto mine = Lay("enemies/burr/burr", {0, 0, 4});
  const auto wall = Box({0, 3, 2}, {12, 8, 0.5f});
  // This deck spans 3.75 to 4.25 in height, right above the mine; he stands on it at 4.4.
  Box({0, 4, 8}, {12, 0.5f, 11});
  world.Run(3);
  ASSERT_TRUE(mine);
  GoTo({0, 4.4f, 5});
  world.Run(3);
  ASSERT_TRUE(mine);
  GoTo({0, 0, 0});
  Object::Destroy(wall->gameObject);
  world.Run(3);
  EXPECT_TRUE(IsHurt());
}

TEST_F(Mine, FollowsThePlayerAndBurstsBesideHim) {
  const auto mine = Lay("enemies/burr/stray", {0, 2, 16});
  world.Run(0.5f);
  EXPECT_TRUE(mine->IsActive());
  EXPECT_FALSE(IsHurt());
  world.Run(6);
  EXPECT_FALSE(mine);
  EXPECT_TRUE(IsHurt());
}

/// Or it would carry him to the roof.
TEST_F(Mine, BurstsUnderWhoLandsOnIt) {
  GoTo({0, 6, 0});
  const auto mine = Lay("enemies/burr/stray", {0, 3.5f, 0});
  EXPECT_LT(Highest(3), 8);
  EXPECT_FALSE(mine);
  EXPECT_TRUE(IsHurt());
}

TEST_F(Mine, SparesItsBlastUnderAThinFloor) {
  // The slab reaches from 5.5 to 6, between the stray and his feet at 6.1.
  Box({0, 5.75f, 0}, {12, 0.5f, 12});
  GoTo({0, 6.1f, 0});
  const auto mine = Lay("enemies/burr/stray", {1, 2, 1});
  world.Run(7);
  EXPECT_TRUE(mine);
}

/// Or it would fly round him for ever.
TEST_F(Mine, TurnsBackToWhoHasSteppedAside) {
  const auto mine = Lay("enemies/burr/stray", {0, 2, 16});
  Until([&] { return mine->transform->Position().z < 5; });
  Hold("MoveX", 0.6f);
  world.Run(0.5f);
  EXPECT_FALSE(IsHurt());
  world.Run(5);
  EXPECT_FALSE(mine);
  EXPECT_TRUE(IsHurt());
}

/// Or it would blink on for ever, say under the floor that he stands on.
TEST_F(Mine, WaitsForWhomItDoesNotReachUntilItSeesHim) {
  const auto wall = Box({0, 5, 8}, {80, 12, 1});
  const auto mine = Lay("enemies/burr/stray", {0, 2, 14});
  world.Run(2);
  const auto mark = mine->GetComponent<IndicatorTarget>();
  EXPECT_TRUE(mine->IsActive());
  EXPECT_TRUE(mark->IsFighting()) << "his mark of it was faint";
  // Six seconds without reaching him put it to rest, and its mark with it; only then is the wall
  // taken away, to show that it wakes again.
  world.Run(4);
  EXPECT_FALSE(mine->IsActive());
  EXPECT_FALSE(mark->IsFighting());
  Object::Destroy(wall->gameObject);
  world.Run(4);
  EXPECT_TRUE(IsHurt());
}

TEST_F(Mine, FollowsNobodyOutOfTheLevel) {
  const auto hall = world.Create<Room>({0, 10, 0});
  const auto volume = hall->gameObject->AddComponent<BoxCollider>();
  // Centred on x and z, the room ends at z = 20, while he stands at 30.
  volume->SetSize({40, 40, 40});
  volume->SetEnabled(false);
  hall->volume = volume;
  level->levelRooms = {hall};
  const auto mine = Lay("enemies/burr/stray", {0, 2, 14});
  GoTo({0, 0, 30});
  float furthest = 0;
  for (int frame = 0; frame < 600 && mine; ++frame) {
    world.Step();
    // The step may have destroyed the mine, so the handle is tested again before its place is
    // read.
    if (mine) furthest = std::max(furthest, mine->transform->Position().z);
  }
  EXPECT_TRUE(mine);
  EXPECT_FALSE(IsHurt());
  // Beyond 18 it has really followed him to the border; below 27 it has stopped short of him.
  EXPECT_GT(furthest, 18);
  EXPECT_LT(furthest, 27);
}

/// Whoever shoots one hurts what stands beside it; the next one bursts, too.
TEST_F(Mine, BurstsWhenItIsShotAndTakesOthersWithIt) {
  const auto near = Lay("enemies/burr/burr", {0, 0, 30});
  const auto next = Lay("enemies/burr/burr", {2, 0, 30});
  const auto far = Lay("enemies/burr/burr", {20, 0, 30});
  world.Run(0.1f);
  near->GetComponent<DamageableBody>()->TakeDamage(5);
  world.Run(0.5f);
  // Either handle still being true fails this, so both must have burst, though only the first was
  // shot.
  EXPECT_FALSE(near || next);
  EXPECT_TRUE(far);
}

}  // namespace
}  // namespace halvorn

/*
 * Builds a hall with a wall and a block, then has one Referee look at it in two phases. A lone
 * gunner in the open must yield no fault, so whatever is found later comes from the offenders
 * added afterwards. The faults are counted in total, over both phases.
 */
#include "tests/playtest/Referee.h"

#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/level/rooms/Room.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// Somebody has to notice it, or the player made of code proves nothing.
TEST_F(Arena, ARefereeNoticesWhatMachinesMayNotDo) {
  level->musicStarted = true;
  const auto room = world.Create("Hall");
  const auto volume = room->AddComponent<BoxCollider>();
  volume->SetSize({60, 60, 60});
  volume->SetEnabled(false);
  const auto hall = room->AddComponent<Room>();
  hall->volume = volume;
  world.Step();
  level->levelRooms = {hall};
  Box({0, 10, 20}, {60, 20, 1});  // a wall
  Box({20, 2, 5}, {8, 8, 8});     // a block

  const auto meet = [&](Vector3 place) { return world.Spawn("enemies/gunner/gunner", place); };
  meet({10, 0, 5});
  Referee referee;
  const auto watch = [&](int frames) {
    for (; frames > 0; --frames) {
      world.Step();
      referee.Watch();
    }
  };
  watch(200);
  EXPECT_TRUE(referee.Faults().empty());

  meet({20, 0, 5});   // in the block
  meet({0, 0, -60});  // outside
  const auto walker = meet({0, 0, 18});
  const auto shot = world.Spawn("enemies/gunner/shot", {5, 2, 18})->GetComponent<Projectile>();
  shot->SetOwner(walker->GetComponent<StunnableBody>());
  shot->Setup(Resources::Load<WeaponItem>("enemies/gunner/shot"), {});
  // No world step happens here, so the referee sees exactly the places set by hand: eight of them,
  // z from 18 to 21.5, across the wall at 20.
  for (float z = 18; z < 22; z += 0.5f) {
    walker->transform->SetPosition({0, 0, z});
    shot->transform->SetPosition({5, 2, z});
    shot->SetVelocity({0, 0, 30});
    referee.Watch();
  }
  watch(200);
  // Eight looks in the loop and 200 more frames must still leave four faults, so repeated
  // sightings may not add up.
  EXPECT_EQ(referee.Faults().size(), 4u);
}

}  // namespace
}  // namespace halvorn

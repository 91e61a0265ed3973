/*
 * Shortens a cycler's list of rooms while it runs and checks that it goes on with what is left.
 */
#include "halvorn/developer/RoomCycler.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "halvorn/level/rooms/Room.h"

namespace halvorn {
namespace {

TEST(RoomCycler, GoesOnWhenItIsLeftWithFewerRooms) {
  World world;
  const auto first = world.Create<Room>(), second = world.Create<Room>();
  const auto cycler = world.Create<RoomCycler>();
  cycler->roomPrefabs = {second, second, second, first};
  cycler->interval = 0.5f;
  world.Run(0.7f);  // the third is next
  // The next index is 2 but the list now has one entry, so the cycler must bring the index back
  // into range before using it.
  cycler->roomPrefabs = {first};
  first->gameObject->SetName("Alone");
  world.Run(0.5f);
  // The name was given only after the change, so this copy cannot stem from the old list.
  EXPECT_TRUE(GameObject::Find("Alone(Clone)"));
}

}  // namespace
}  // namespace halvorn

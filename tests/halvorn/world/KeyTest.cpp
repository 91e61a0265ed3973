#include <gtest/gtest.h>

#include "tests/halvorn/Arena.h"

namespace halvorn {

class Key : public Arena {};

TEST_F(Key, CanBeTakenFromAnySide) {
  world.Spawn("hud/hud");
  world.Step();
  for (const Vector3 place : {Vector3(0, 0, 2.5f), Vector3(1, 0, 0), Vector3(0, 0, 0)}) {
    const int before = player->flaggedItemCount;
    const auto key = world.Spawn("props/key", player->transform->Position() + place);
    Aim(key->transform->Position() + Vector3::Up * 0.5f);
    Hold("Interact", 2);
    EXPECT_EQ(player->flaggedItemCount, before + 1) << place.x << " " << place.z;
    Object::Destroy(key);
    world.Step();
  }
}

}  // namespace halvorn

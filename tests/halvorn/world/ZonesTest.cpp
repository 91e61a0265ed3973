#include "halvorn/world/zones/PlayerStateZone.h"

#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Zones : public Arena {
 protected:
  template <class Zone>
  Ref<Zone> Make(Vector3 place) {
    const auto volume = world.Create<BoxCollider>(place);
    volume->SetSize({4, 4, 4});
    volume->SetTrigger(true);
    return volume->gameObject->template AddComponent<Zone>();
  }
  void Enter(float z) {
    player->motor->SetPosition({0, 0.1f, z});
    world.Run(0.1f);
  }
};

TEST_F(Zones, TakeThePlayerOutOfPlayAndBack) {
  Make<PlayerStateZone>({0, 1, 20})->activate = true;
  Make<PlayerStateZone>({0, 1, 40});
  Make<WeaponZone>({0, 1, 60})->disableWeapons = true;
  Enter(40);
  EXPECT_FALSE(level->musicStarted) << "he wasn't out";
  Enter(20);
  EXPECT_TRUE(player->outOfPlay);
  Enter(40);
  EXPECT_FALSE(player->outOfPlay);
  EXPECT_TRUE(level->musicStarted);
  player->EnableWeapons();
  Enter(60);
  EXPECT_TRUE(player->weaponsDisabled);
}

TEST_F(Zones, ThrowThePlayerUpAndHealHimOnceInAWhile) {
  world.Spawn("devices/spring", {0, 0, 20});
  player->damageHandler->health = 5;
  float highest = 0;
  for (int jump = 0; jump < 2; ++jump) {
    player->motor->SetPosition({0, 0.1f, 20});
    InputEvents::SetAction("MoveX");
    for (int i = 0; i < 30; ++i) {
      world.Run(0.1f);
      highest = std::max(highest, Position().y);
    }
    InputEvents::SetAction("MoveX", 0);
  }
  EXPECT_GT(highest, 4);
  EXPECT_EQ(player->damageHandler->health, 6);
}

}  // namespace
}  // namespace halvorn

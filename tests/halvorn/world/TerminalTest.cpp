#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/world/devices/ScriptedSequenceController.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Terminal : public Arena {
 protected:
  Terminal() { world.Spawn("hud/hud"); }
  void Press(int sign) {
    constexpr const char* kButtons[] = {"SelectLeft", "SelectUp", "SelectRight", "SelectDown"};
    terminal->Arrive();
    Hold(kButtons[sign], 0.05f);
    world.Run(0.1f);
  }
  void Enter(int stage) {
    for (const int sign : terminal->Sequences()[stage]) Press(sign);
  }

  Ref<GameObject> cache = world.Spawn("devices/cache", {0, 0, 20});
  Ref<ScriptedSequenceController> terminal =
      cache->GetComponentInChildren<ScriptedSequenceController>();
};

TEST_F(Terminal, OpensForTheRightSignsAndClosesFarAway) {
  const auto cage = cache->transform->Find("Cage")->gameObject;
  terminal->Arrive();
  world.Step();
  EXPECT_TRUE(player->IsControlLocked());
  terminal->Leave();
  EXPECT_FALSE(player->IsControlLocked());

  Enter(0);
  Press((terminal->Sequences()[1][0] + 1) % 4);
  world.Run(1);
  for (int stage = 0; stage < 3; ++stage) {
    EXPECT_FALSE(terminal->IsSolved()) << "a mistake costs all stages";
    Enter(stage);
  }
  EXPECT_TRUE(terminal->IsSolved());
  terminal->Arrive();
  world.Run(1);
  EXPECT_FALSE(player->IsControlLocked()) << "there is nothing more to enter";
  EXPECT_FALSE(cage->activeSelf());

  player->motor->SetPosition({0, 0.1f, 85});
  world.Run(0.1f);
  EXPECT_TRUE(terminal->IsSolved());
  player->motor->SetPosition({0, 0.1f, 95});
  world.Run(0.1f);
  EXPECT_FALSE(terminal->IsSolved());
}

}  // namespace
}  // namespace halvorn

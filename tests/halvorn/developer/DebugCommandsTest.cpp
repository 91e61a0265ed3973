/*
 * Runs console commands by their text against a live player in an arena and reads the outcome off
 * his health, slots and carried things. The first test is one long sequence: its steps start from
 * what the earlier ones left behind, so moving one changes the numbers further down. It ends with
 * commands that must be refused and must leave the player as he was. The second test fills a level
 * with objects and empties it by command.
 */
#include "halvorn/platform/DebugCommands.h"

#include "engine/base/Log.h"
#include "engine/services/CommandLine.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/platform/content/ItemRegistry.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Commands : public Arena {};

TEST_F(Commands, ChangeThePlayerAndWhatHeHas) {
  const auto health = player->damageHandler;
  RunCommand("DamagePlayer 3");
  EXPECT_EQ(health->health, health->maxHealth - 3);
  RunCommand("SetMaxHealth 20");
  EXPECT_EQ(health->health, 20);

  // GetEquipSlot counts from zero and the command from one, so slot 1 here is the 2 in "GiveWeapon
  // HERON 2".
  const auto slot = player->GetEquipSlot(1);
  RunCommand("GiveWeapon HERON 2");
  ASSERT_TRUE(slot->HeldWeapon());
  EXPECT_EQ(slot->HeldWeapon()->Id(), "heron");
  world.Run(1);
  RunCommand("HoldTrigger 2");
  world.Run(0.1f);
  RunCommand("HoldTrigger 2");
  EXPECT_GT(slot->lastFireTime, 0) << "it fires once for each pull";
  RunCommand("EmptyAmmo");
  EXPECT_EQ(slot->ammo, 0);
  RunCommand("RefillAmmo");
  EXPECT_EQ(slot->ammo, slot->HeldWeapon()->StartingAmmo());
  EXPECT_EQ(DebugCommands::ListWeapons().size(), ItemRegistry::Instance()->AllWeapons().size());

  // Beetles give three hit points.
  RunCommand("AddCarried beetle");
  // 20 from SetMaxHealth and 3 for one beetle. A second beetle makes 26.
  EXPECT_EQ(health->maxHealth, 23);
  RunCommand("GiveCarried beetle 1");
  EXPECT_EQ(health->maxHealth, 26);
  RunCommand("GiveCarried owl 2");
  EXPECT_EQ(health->maxHealth, 23);
  // Place 2 of the command is index 1 here. The owl pushed out the beetle that AddCarried had put
  // there, hence 26 - 3 = 23 above.
  EXPECT_EQ(player->GetItemAt(1)->heldItem->Id(), "owl");

  LogCapture log;
  for (const char* refused :
       {"DamagePlayer -1", "SetMaxHealth 0", "GiveWeapon nothing 1", "GiveWeapon heron 5",
        "GiveWeapon heron 0", "GiveGadget hen 2", "GiveCarried hen 3", "GiveCarried wasp 1",
        "AddCarried wasp", "GiveGadget hen 1", "CollectItems 7", "SetTimeScale 2"})
    RunCommand(refused);
  // One error for each of the twelve commands in the list. A command added there raises this
  // number and the 13 below, which goes on counting in the same log.
  EXPECT_EQ(log.Count(LogLevel::Error), 12);
  EXPECT_EQ(health->health, 20);
  EXPECT_EQ(slot->HeldWeapon()->Id(), "heron");

  level->gameplayActive = false;
  RunCommand("KillPlayer");
  EXPECT_EQ(log.Count(LogLevel::Error), 13) << "in the base nobody dies";
  EXPECT_EQ(health->health, 20);
  level->gameplayActive = true;
  RunCommand("KillPlayer");
  world.Run(0.1f);
  EXPECT_TRUE(player->IsDead());
}

TEST_F(Commands, EmptyTheLevelButForThePlayer) {
  const auto machine = world.Spawn("enemies/gunner/gunner", {0, 0, 30});
  const auto sun = world.Spawn("props/sun", {10, 0, 10});
  const auto bell = world.Spawn("props/bell", {-10, 0, 10});
  world.Run(0.2f);
  RunCommand("ClearLevel");
  world.Run(0.1f);
  EXPECT_FALSE(machine);
  EXPECT_FALSE(bell);
  EXPECT_TRUE(sun) << "the level is about it";
  EXPECT_TRUE(player);
  // ClearLevel spared the sun, so it is this command that takes it away.
  RunCommand("CollectItems 14");
  world.Run(0.1f);
  EXPECT_FALSE(sun);
}

}  // namespace
}  // namespace halvorn

/*
 * Gives weapons, gadgets and doors to the player of a running world and reads back what has
 * changed. Weapons fill his slots, gadgets alter his body, health and noise until they are taken
 * away again, and registered doors wake the rooms they name. The calls act at once, so no frame is
 * run between a change and its check.
 */
#include <gmock/gmock.h>

#include "engine/base/Log.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// What the player carries.
class Items : public Arena {
 protected:
  // With one round a shot, statBase is also the number of shots a slot gets: Weapon(5) taken twice
  // leaves 10.
  Ref<WeaponItem> Weapon(float ammo) {
    Ref<WeaponItem> weapon = new WeaponItem;
    weapon->statBase = ammo;
    weapon->ammoPerShot = 1;
    return weapon;
  }
};

TEST_F(Items, GoWhereNothingIsOrWhatIsUsedUp) {
  const int taken = static_cast<int>(player->characterDefinition->startingItems.size());
  std::vector<Ref<WeaponItem>> weapons;
  // Places count from 1 but slots from 0, so place 4 is GetEquipSlot(3).
  for (int place = taken + 1; place <= 4; ++place) {
    weapons.push_back(Weapon(5));
    EXPECT_EQ(player->AcquireItem(weapons.back()), place);
  }
  const auto more = Weapon(3);
  EXPECT_EQ(player->GrantItem(more), -1) << "all hands are full";
  EXPECT_EQ(player->AcquireItem(weapons.front()), taken + 1) << "more shots for it";
  EXPECT_EQ(player->GetEquipSlot(taken)->ammo, 10);

  // An empty weapon counts as used up, so its slot goes to the new one, which was refused with -1
  // a moment ago.
  player->GetEquipSlot(3)->SetAmmo(0);
  EXPECT_EQ(player->AcquireItem(more), 4);
  EXPECT_EQ(player->GetEquipSlot(3)->heldItem, more);
  EXPECT_TRUE(player->SequenceContains(more));
  EXPECT_FALSE(player->SequenceContains(weapons.back()));
  EXPECT_EQ(player->GetOwnSequence().size(), 4u);
}

/// The Hen of his kit, too.
TEST_F(Items, HealHimAsALevelBeginsAndTellHim) {
  world.Spawn("hud/hud");
  const LogCapture log;
  player->AcquireItem(Resources::Load<StatModifierDefinition>("gadgets/magpie"));
  PlayerDamageHandler& life = *player->damageHandler;
  life.maxHealth = 10;
  // Five points come back, but not past the 10 he can have: 3 becomes 8, 9 becomes 10, and 10
  // stays. The messages show the real gain times ten, and the third start must add none.
  for (const float left : {3.f, 9.f, 10.f}) {
    life.health = left;
    PlayerCharacter::LevelStarted.Raise();
    EXPECT_EQ(life.health, std::min(left + 5, life.maxHealth));
  }
  std::vector<std::string> told;
  for (const auto& line : log.Lines())
    if (line.text.starts_with("Notice")) told.push_back(line.text);
  EXPECT_THAT(told, testing::ElementsAre("Notice: +50", "Notice: +10"));
}

TEST_F(Items, ChangeHimForAsLongAsHeCarriesThem) {
  Ref<StatModifierDefinition> gadget = new StatModifierDefinition;
  gadget->statFlag = true;
  gadget->damageBonus = 0.5f;
  gadget->hitPointBonus = 4;
  gadget->noiseReduction = 0.5f;
  const float usual = player->damageHandler->maxHealth;
  // Taking away what was not given must not subtract its bonus, or the factor would fall to 0.5.
  player->RemoveCarriedItem(gadget);  // which he hasn't got
  EXPECT_EQ(player->body->damageFactor, 1);

  int place = 0;  // behind what his kit has brought
  while (player->GetItemAt(place)) ++place;
  EXPECT_EQ(player->AcquireItem(gadget), 1);
  EXPECT_EQ(player->GetItemAt(place)->HeldGadget(), gadget);
  EXPECT_EQ(player->body->damageFactor, 1.5f);
  EXPECT_EQ(player->damageHandler->maxHealth, usual + 4);
  EXPECT_EQ(player->NoiseFactor(), 0.5f);
  // The bonus of what he carries has to outlast a new profile, neither lost nor added twice.
  player->AssignProfile(player->characterDefinition);  // he may choose his kit after that
  EXPECT_EQ(player->damageHandler->maxHealth, usual + 4);

  player->RemoveCarriedItem(gadget);
  EXPECT_FALSE(player->GetItemAt(place));
  EXPECT_EQ(player->body->damageFactor, 1);
  EXPECT_EQ(player->damageHandler->maxHealth, usual);
  EXPECT_EQ(player->NoiseFactor(), 1);
}

// Six times 0.25 would save 1.5 of the time, more than there is, so gains in speed are added
// instead. A quarter less time is 4/3 of the speed; six such gains add 2 to 1, and three times the
// speed saves 2/3. Half the noise adds 1 each time, hence 1/7.
TEST_F(Items, NeverSaveAllOfSomethingHoweverManyHeCarries) {
  Ref<StatModifierDefinition> gadget = new StatModifierDefinition;
  gadget->statFlag = true;
  gadget->fireRateBonus = 0.25f;
  gadget->pushBonus = -0.3f;
  gadget->noiseReduction = 0.5f;
  const float before = player->body->fireRateBonus, pushBefore = player->body->pushFactor;
  for (int i = 0; i < 6; ++i) player->AcquireItem(gadget);
  EXPECT_NEAR(player->body->fireRateBonus, 2 / 3.f, 0.001f) << "three times as fast";
  EXPECT_NEAR(player->NoiseFactor(), 1 / 7.f, 0.001f) << "he is still heard";
  EXPECT_GT(player->body->pushFactor, 0) << "no shot draws him near";
  for (int i = 0; i < 6; ++i) player->RemoveCarriedItem(gadget);
  EXPECT_NEAR(player->body->fireRateBonus, before, 0.001f);
  EXPECT_NEAR(player->body->pushFactor, pushBefore, 0.001f);
  // This takes the whole push away. As a factor of 0 multiplied in, it could not be divided out
  // again.
  gadget->pushBonus = -1;
  player->AcquireItem(gadget);
  player->RemoveCarriedItem(gadget);
  EXPECT_NEAR(player->body->pushFactor, pushBefore, 0.001f);
}

TEST_F(Items, KeepTheRoomsAwakeBehindDoorsThatHeUses) {
  auto here = world.Create<Room>(), there = world.Create<Room>();
  here->dormant = there->dormant = true;
  std::vector<Ref<InteractableDevice>> doors;
  for (int i = 0; i < 2; ++i) {
    doors.push_back(world.Create<InteractableDevice>());
    // Both doors name the same room and are registered twice. A door counts once however often it
    // is reported, so one call takes it out, and the room sleeps when the last one has gone.
    doors.back()->rooms = {there};
    player->RegisterTrackedObject(doors.back());
    player->RegisterTrackedObject(doors.back());
  }
  EXPECT_FALSE(there->dormant);
  EXPECT_TRUE(here->dormant);
  player->UnregisterTrackedObject(doors[0]);
  EXPECT_FALSE(there->dormant);
  player->UnregisterTrackedObject(doors[1]);
  EXPECT_TRUE(there->dormant);
}

TEST_F(Items, WakeTheRoomNextDoorThoughAnotherDoorHasWokenWhatLiesBehindIt) {
  Ref<Room> rooms[3];
  for (Ref<Room>& room : rooms) (room = world.Create<Room>())->dormant = true;
  const auto far = world.Create<InteractableDevice>(), near = world.Create<InteractableDevice>();
  far->rooms = {rooms[2], rooms[1]};
  near->rooms = {rooms[0], rooms[1]};
  player->currentArea = rooms[0];
  for (const auto& door : {far, near}) player->RegisterTrackedObject(door);
  EXPECT_FALSE(rooms[1]->dormant);
}

TEST_F(Items, LetTheRoomsSleepThatHeHasLeftFarBehind) {
  Ref<Room> rooms[3];
  for (Ref<Room>& room : rooms) room = world.Create<Room>();
  const auto first = world.Create<InteractableDevice>(),
             second = world.Create<InteractableDevice>();
  first->rooms = {rooms[1], rooms[0]};
  second->rooms = {rooms[1], rooms[2]};
  for (const auto& door : {first, second}) player->RegisterTrackedObject(door);
  // A room stays awake through a registered door that names it or through his being in it.
  // rooms[0] has just the first door, rooms[1] has both, and rooms[2] has him.
  player->currentArea = rooms[2];
  player->UnregisterTrackedObject(first);
  EXPECT_TRUE(rooms[0]->dormant);
  EXPECT_FALSE(rooms[1]->dormant) << "he is still near its other door";
  player->UnregisterTrackedObject(second);
  EXPECT_TRUE(rooms[1]->dormant);
  EXPECT_FALSE(rooms[2]->dormant) << "he is there";

  player->RegisterTrackedObject(second);
  player->outOfPlay = true;
  player->UnregisterTrackedObject(second);
  EXPECT_FALSE(rooms[1]->dormant) << "he looks back through an exit";
}

}  // namespace
}  // namespace halvorn

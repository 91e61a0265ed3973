/*
 * Sends a player and machines against doors and checks what the doors let through, show and keep
 * awake. Tests of the plain rules build a door from boxes with Make; those about leaves, signs and
 * markers spawn the connector module. ShowNormal, ShowLocked and ShowSpent switch a door, but its
 * parts change over time, so the world has to run before the outcome is read. Type 0 stands open
 * between rooms, while type 2 opens for who comes near and closes again.
 */
#include "halvorn/world/devices/InteractableDevice.h"

#include <algorithm>

#include "engine/graphics/Renderer.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/world/devices/DeviceStateAllocator.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// A door 10 m before the player, which opens for who is nearer than 3 m.
class Device : public Arena {
 protected:
  // Built inactive, so that type, colliders and volume are in place before the component wakes.
  // The trigger reaches 3 m to either side, while the blocking box is only half a metre thick.
  Ref<InteractableDevice> Make(int type, Vector3 place = {0, 0, 10}) {
    const auto object = world.Create("Door", place);
    object->SetActive(false);
    const auto device = object->AddComponent<InteractableDevice>();
    device->deviceType = type;
    device->blockingColliders = {Box(place + Vector3(0, 2, 0), {6, 4, 0.5f})};
    const auto volume = GameObject::Create("Use", object->transform)->AddComponent<BoxCollider>();
    volume->SetSize({6, 6, 6});
    volume->SetTrigger(true);
    device->useVolume = volume;
    object->SetActive(true);
    return device;
  }
  // Closed means that the first blocking collider is on, whatever the leaves look like at that
  // moment.
  static bool IsClosed(const InteractableDevice& device) {
    return device.blockingColliders[0]->enabled();
  }
};

TEST_F(Device, OpensForWhoStandsBeforeItAndClosesBehindHim) {
  const auto door = Make(2);
  EXPECT_TRUE(IsClosed(*door));
  Walk(4);
  EXPECT_GT(Position().z, 13) << "he is through";
  EXPECT_FALSE(IsClosed(*door));
  world.Run(door->openTime + 1);
  EXPECT_TRUE(IsClosed(*door));
  EXPECT_TRUE(door->IsUsable());

  // He opens it again from the doorway and is then taken far away, so that the alarm meets a door
  // that is still open.
  player->motor->SetPosition({0, 0.1f, 10});
  world.Run(0.5f);
  EXPECT_FALSE(IsClosed(*door));
  player->motor->SetPosition({0, 0.1f, 40});
  door->ShowLocked();
  door->ShowNormal();
  world.Run(0.5f);
  EXPECT_TRUE(IsClosed(*door)) << "an alarm leaves no way outside open";
}

TEST_F(Device, LetsNoBlowDriveHimOutside) {
  const auto door = Make(2);
  player->motor->SetPosition({0, 0.1f, 7.5f});
  world.Run(1);
  ASSERT_FALSE(IsClosed(*door));
  // The door is open, so its collider cannot stop him. It has to cut the part of the force that
  // leads through, and leave the sideways part.
  player->motor->AddForce({0.3f, 0, 0.6f});
  world.Run(1);
  EXPECT_LT(Position().z, 10);
  EXPECT_GT(Position().x, 1) << "it still pushes him aside";
  Walk(2);
  EXPECT_GT(Position().z, 10) << "his own steps lead out";
}

TEST_F(Device, LetsWhoeverFliesAgainstTheWallBelowItRise) {
  world.Spawn("modules/exit", {0, 24, 20}, Quaternion::Euler(0, 180, 0));
  player->SetActiveState(true);
  player->motor->SetPosition({0, 14, 12});
  Walk(2);
  EXPECT_LT(Position().z, 18) << "he flies below the floor";
  // Pressed against the wall, he must still rise from 14 to above 20.2 within a second, and not
  // get stuck under the floor.
  Hold("Jump", 1);
  EXPECT_GT(Position().y, 20.2f);
}

TEST_F(Device, KeepsOutWhileItIsLockedOrSealed) {
  const auto door = Make(0);
  EXPECT_FALSE(IsClosed(*door)) << "rooms are open to each other";
  door->ShowLocked();
  Walk(4);
  EXPECT_LT(Position().z, 10);
  door->ShowNormal();
  world.Run(0.3f);
  EXPECT_FALSE(IsClosed(*door));

  door->ShowSpent();
  world.Run(1);
  EXPECT_TRUE(IsClosed(*door));
  // Without a key the call changes nothing. With one, the key is used up at once, but the door
  // stays shut for about two seconds: still closed after 1.9, open by 2.3.
  door->UnlockWithKey();
  EXPECT_TRUE(door->IsSpent()) << "he has none";
  player->flaggedItemCount = 1;
  door->UnlockWithKey();
  EXPECT_EQ(player->flaggedItemCount, 0);
  world.Run(1.9f);
  EXPECT_TRUE(IsClosed(*door));
  world.Run(0.4f);
  EXPECT_FALSE(IsClosed(*door));
}

TEST_F(Device, TellsOnlyWhoeverFacesItThatItIsLocked) {
  const auto way = world.Spawn("modules/connector", {0, 3.8f, 20});
  const auto door = way->GetComponent<InteractableDevice>();
  const auto probe = way->GetComponentInChildren<AimProbe>();
  door->ShowLocked();
  // The module stands at z 20, but he has to look along +z from 15 and back along -z from 20 to
  // face the leaves. Turned by 180 degrees, he must lose the prompt.
  for (const float place : {15.f, 20.f}) {  // its leaves are between
    player->motor->SetPosition({0, 0.1f, place});
    const float towards = place < 19 ? 0 : 180;
    player->cameraRig->SetRotation({0, towards});
    world.Run(0.5f);
    EXPECT_TRUE(probe->IsActive()) << place;
    player->cameraRig->SetRotation({0, towards + 180});
    world.Run(0.5f);
    EXPECT_FALSE(probe->IsActive()) << place;
  }
}

/// Its leaves fill the view of who has unlocked it.
TEST_F(Device, TurnsFromInkToLightWithoutAFlash) {
  const auto way = world.Spawn("modules/connector", {0, 3.8f, 20});
  const auto door = way->GetComponent<InteractableDevice>();
  // Reads the green of the first sign from its property block: above 0 the sign is still dimmed,
  // at 0 nothing of the fade is left.
  const auto fade = [&] {
    MaterialPropertyBlock block;
    door->signs[0]->GetPropertyBlock(block);
    return block.GetColor("color").g;
  };
  door->ShowLocked();
  world.Run(1);
  door->ShowSpent();
  world.Step();
  EXPECT_GT(fade(), 0) << "after an alarm";
  world.Run(1);
  player->flaggedItemCount = 1;
  door->UnlockWithKey();
  for (float before = fade(), now = before; now > 0; before = now) {
    world.Step();
    now = fade();
    // Only a rise counts as a flash; the green may fall as fast as it likes. The loop ends when it
    // reaches 0.
    EXPECT_LT(now - before, 0.1f);
  }
  world.Run(0.1f);
  EXPECT_EQ(door->signs[0]->sharedMaterial(), door->normalLook.sign);
  EXPECT_FALSE(way->transform->Find("Leaves")->Find("Seal")->gameObject->activeSelf());

  door->ShowSpent();
  world.Run(1);
  door->ShowNormal(false);
  world.Step();
  EXPECT_GT(fade(), 0);
  // An inactive object gets no more frames, so the fade has to be finished as it is switched off.
  way->SetActive(false);
  EXPECT_EQ(fade(), 0) << "its room fell asleep, and it would stay dim";
}

/// A find that hangs in a Web raises an alarm as it is hit, and ends it as it is taken.
TEST_F(Device, AsksForItsKeyAgainAfterTheShortestAlarm) {
  const auto way = world.Spawn("modules/connector", {0, 3.8f, 20});
  const auto door = way->GetComponent<InteractableDevice>();
  const auto seal = door->spentLook.marker, bars = door->lockedLook.marker;
  door->ShowSpent();
  world.Run(1);
  door->ShowLocked();
  // The alarm ends so soon that one change of markers can cut into the other. The seal must still
  // come back to full size, and the bars must go.
  world.Run(0.2f);
  door->ShowSpent();
  world.Run(1);
  EXPECT_TRUE(seal->activeSelf());
  EXPECT_FLOAT_EQ(seal->transform->LocalScale().x, 1);
  EXPECT_FALSE(bars->activeSelf());
}

TEST_F(Device, LetsNobodyThroughItsBars) {
  const auto way = world.Spawn("modules/connector", {0, 3.8f, 20});
  const auto door = way->GetComponent<InteractableDevice>();
  world.Run(0.5f);
  door->ShowLocked();
  world.Run(1);
  door->ShowNormal();
  const auto bars = door->lockedLook.marker;
  world.Run(0.3f);
  EXPECT_TRUE(IsClosed(*door) && door->Progress() < 1) << "it still opens";
  // Waits at most 60 steps for the collider to give way; by that same frame the bars must be gone,
  // or he could walk through them.
  for (int step = 0; step < 60 && IsClosed(*door); ++step) world.Step();
  EXPECT_FALSE(IsClosed(*door) || bars->activeSelf());
}

/// As when he hits one thing after another that hangs in a Web.
TEST_F(Device, StandsOpenAgainAfterTwoShortAlarms) {
  const auto way = world.Spawn("modules/connector", {0, 3.8f, 20});
  const auto door = way->GetComponent<InteractableDevice>();
  for (int alarm = 0; alarm < 2; ++alarm) {
    // Opening takes more than 0.3 s, so the second alarm catches the door halfway. No closing
    // begun earlier may outlast the last ShowNormal.
    world.Run(0.2f);
    door->ShowLocked();
    world.Run(0.2f);
    door->ShowNormal();
  }
  world.Run(1);
  EXPECT_FALSE(IsClosed(*door));
}

TEST_F(Device, ClosesOnNobody) {
  const auto way = world.Spawn("modules/connector", {60, 3.8f, 20});
  const auto door = way->GetComponent<InteractableDevice>();
  const float middle = way->transform->Find("Leaves")->Position().z;
  for (const char* what : {"enemies/runner/runner", "gadgets/devices/toad"})
    for (const bool sleeps : {false, true})
      for (const float side : {-1.f, 1.f}) {
        const auto thing = world.Spawn(what, {60, 0.2f, middle + side * 0.1f});
        const auto machine = thing->GetComponent<StunnableBody>();
        world.Step();
        // Held, and in half the rounds asleep, a machine cannot walk away by itself, so the
        // closing leaves have to push it. Things without a StunnableBody are pushed as they are.
        if (machine) machine->SetHeld(true);
        if (machine && sleeps) machine->Sleep();
        door->ShowLocked();
        world.Run(1);
        // Multiplied by side, the distance is positive where the thing stood, so a push through to
        // the other side fails.
        EXPECT_GT((thing->transform->Position().z - middle) * side, 0.6f) << what;
        Object::Destroy(thing);
        door->ShowNormal();
        world.Run(1);
      }
}

TEST_F(Device, PushesHimBackFromWhatStandsBehindIt) {
  const auto way = world.Spawn("modules/connector", {0, 3.8f, 20});
  const auto door = way->GetComponent<InteractableDevice>();
  const float middle = way->transform->Find("Leaves")->Position().z;
  // The front of this box is 1 m behind the leaves, which leaves no room to push him onwards; he
  // has to go back the way he came.
  Box({0, 2, middle + 1.5f}, {6, 4, 1});
  for (const float frame : {1 / 60.f, 1 / 20.f}) {
    player->motor->SetPosition({0, 0.1f, middle - 2});
    Walk(1);
    ASSERT_GT(Position().z, middle) << "he stands between its leaves";
    InputEvents::SetAction("MoveY");
    door->ShowLocked();
    // The camera's greatest backward move in one frame. Divided by the frame time it is a speed,
    // so the same limit of 7 m/s holds for both frame lengths.
    float fastest = 0;
    for (float time = 0; time < 1; time += frame) {
      const float before = player->cameraRig->transform->Position().z;
      world.Step(frame);
      fastest = std::max(fastest, before - player->cameraRig->transform->Position().z);
    }
    InputEvents::SetAction("MoveY", 0);
    EXPECT_LT(Position().z, middle - 1) << "however he runs on";
    EXPECT_LT(fastest / frame, 7);
    EXPECT_TRUE(IsClosed(*door));
    door->ShowNormal();
    world.Run(0.5f);
  }
}

TEST_F(Device, StaysOpenBehindWhoHasComeThrough) {
  const auto
      way = world.Spawn("modules/connector", {0, 3.8f, 20})->GetComponent<InteractableDevice>(),
      other = world.Spawn("modules/connector", {90, 3.8f, 20})->GetComponent<InteractableDevice>();
  player->motor->SetPosition({0, 0.1f, 20});
  world.Run(0.2f);
  // He stands in this one, so it refuses the seal, while the door far away takes it.
  way->ShowSpent();
  other->ShowSpent();
  EXPECT_FALSE(way->IsSpent());
  EXPECT_TRUE(other->IsSpent());
}

/// Or machines would appear before him as he comes nearer, and vanish as he backs off.
TEST_F(Device, KeepsAwakeWhatOneSeesThroughItFromAcrossAHall) {
  const auto here = world.Create<Room>(), there = world.Create<Room>({0, 0, 128});
  here->moduleVolume.size = there->moduleVolume.size = ModuleSize::Huge;
  there->dormant = true;
  const auto way = world.Spawn("modules/connector", {0, 3.8f, 64});
  way->GetComponent<InteractableDevice>()->rooms = {here, there};
  world.Run(0.2f);
  EXPECT_FALSE(there->dormant);
  // With the view blocked, the room stays awake for 2 s more and sleeps by 3.5 s; once the view is
  // free, it wakes within 0.2 s.
  const auto pillar = Box({0, 5, 30}, {40, 20, 1});
  world.Run(2);
  EXPECT_FALSE(there->dormant) << "he only passes it";
  world.Run(1.5f);
  EXPECT_TRUE(there->dormant);
  Object::Destroy(pillar->gameObject);
  world.Run(0.2f);
  EXPECT_FALSE(there->dormant);

  const auto beyond = world.Create<Room>({0, 0, 112});
  there->moduleVolume.size = beyond->moduleVolume.size = ModuleSize::Medium;
  there->transform->SetPosition({0, 0, 80});
  beyond->dormant = true;
  const auto next = world.Spawn("modules/connector", {0, 3.8f, 96});
  next->GetComponent<InteractableDevice>()->rooms = {there, beyond};
  world.Run(0.2f);
  EXPECT_FALSE(beyond->dormant) << "through two of them";
  // Stands in the middle of the nearer room, so it hides the second door but not the first.
  Box({0, 5, 80}, {40, 20, 1});
  world.Run(3.5f);
  EXPECT_TRUE(beyond->dormant);
  EXPECT_FALSE(there->dormant);
}

TEST_F(Device, TurnsBackFromWhereItsLeavesAre) {
  const auto way = world.Spawn("modules/connector", {0, 3.8f, 20});
  const auto leaf = way->transform->Find("Leaves/Right");
  world.Run(0.2f);
  float last = leaf->LocalPosition().x, farthest = 0;
  for (int frame = 0; frame < 60; ++frame) {
    const auto door = way->GetComponent<InteractableDevice>();
    if (frame % 20 == 0) door->ShowLocked();
    if (frame % 20 == 10) door->ShowNormal();
    world.Step();
    const float now = leaf->LocalPosition().x;
    // exchange hands back the place of the frame before while it stores the new one. Turning every
    // ten frames must neither hold the leaves still nor make them leap.
    farthest = std::max(farthest, std::abs(now - std::exchange(last, now)));
  }
  EXPECT_GT(farthest, 0.1f);
  EXPECT_LT(farthest, 0.4f);
}

TEST_F(Device, IsSealedByLotAndAroundWhatTheLevelIsAbout) {
  std::vector<Ref<InteractableDevice>> doors;
  for (int i = 0; i < 10; ++i) doors.push_back(Make(i < 5 ? 0 : 2, {20.f * i, 0, 50}));
  const auto room = world.Create<Room>({0, -500, 0});
  const auto doorway = world.Create<Doorway>();
  doorway->connected = true;
  // The objective lies in the room behind this door, so doors[3] has to be sealed whatever the lot
  // says.
  doorway->door = doors[3];
  room->doorways = {doorway};
  const auto item = world.Create<WorldItem>();
  item->spawnPoint = world.Create<ItemSpawnPoint>();
  item->spawnPoint->owner = room;
  level->ItemsOf(WorldItemKind::Objective) = {item};
  doors[7]->neverSealed = true;
  // High enough to seal each door of type 2 that may be sealed; doors[7] may not, so four of the
  // five are left.
  level->typeTwoSealFactor = 10;
  const auto isSpent = [](const auto& door) { return door->IsSpent(); };

  ContentRoller choice;
  choice.content = Resources::Load<RewardDefinition>("levels/gate");
  level->levelChoice = &choice;
  DeviceStateAllocator::AssignDeviceStates();
  EXPECT_TRUE(std::none_of(doors.begin(), doors.end(), isSpent)) << "there are no keys";

  level->levelChoice = nullptr;
  level->allocationDone = false;
  DeviceStateAllocator::AssignDeviceStates();
  EXPECT_TRUE(doors[3]->IsSpent());
  // The objective's door uses up the share of the first five, so no other is drawn there.
  EXPECT_EQ(std::count_if(doors.begin(), doors.begin() + 5, isSpent), 1);
  EXPECT_EQ(std::count_if(doors.begin() + 5, doors.end(), isSpent), 4);
}

}  // namespace
}  // namespace halvorn

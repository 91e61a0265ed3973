/*
 * Checks what stands in the base by running real frames of an engine world, and at the end one
 * ride on its own. The fixture begins a run and lets a second pass, so the tests can look up the
 * player, dock, doors and lift as live objects, act on them directly and read back transforms and
 * flags. What a test needs besides, such as a shelf, a rack or a seat, it creates itself. The ride
 * needs no run and is stepped by hand at a fixed rate.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/input/InputEvents.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Resources.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/prompts/AnimatedHudElement.h"
#include "halvorn/menus/results/Ride.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/station/ActiveStateToggle.h"
#include "halvorn/menus/station/AnimatorBoolSwitch.h"
#include "halvorn/menus/station/PlayerDockStation.h"
#include "halvorn/menus/station/WeaponSlotsView.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonInputHandler.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/RunInventory.h"
#include "tests/halvorn/Run.h"

namespace halvorn {
namespace {

/// The player in the base, where he can get at things that stand there.
class Base : public testing::Test {
 protected:
  // The world is a member, so it exists before this body begins the run in it.
  Base() {
    BeginRun();
    world.Run(1);
  }
  static PlayerCharacter& Player() { return *PlayerCharacter::Instance(); }

  World world;
};

TEST_F(Base, ShowsWhatThePlayerOwns) {
  const auto shelf = world.Create<ActiveStateToggle>();
  shelf->useInventory = true;
  for (const char* key : {"Serpent", "Walker"})
    shelf->entries.push_back({key, world.Create(key), {}});
  // Two keys share one object here. Only "Walker" gets discovered, so the unowned third entry must
  // not hide again what the second one shows.
  shelf->entries.push_back({"Another walker", shelf->entries[1].object, {}});  // as good as it
  world.Run(0.1f);
  EXPECT_FALSE(shelf->entries[0].object->activeSelf());

  RunInventory::Instance()->record.discoveries.push_back({"Walker", 1});
  // The discovery is pushed straight into the record, so the shelf has to be told by hand that it
  // is out of date.
  ActiveStateToggle::MarkDirty();
  world.Run(0.1f);
  EXPECT_FALSE(shelf->entries[0].object->activeSelf());
  EXPECT_TRUE(shelf->entries[1].object->activeSelf());
}

TEST_F(Base, HasNoMapBeforeALevelIsChosen) {
  InputEvents::Press(KeyCode::Tab);
  world.Run(0.1f);
  EXPECT_FALSE(HudManager::Instance()->pauseOverlayOpen) << "it shows nothing";
}

TEST_F(Base, LetsHimRiseFromTheSeatToHisFullHeight) {
  const PlayerCharacter& player = Player();
  // Measured from the player's own position, so that walking or being moved doesn't count as
  // rising.
  const auto height = [&] {
    return player.cameraRig->transform->Position().y - player.transform->Position().y;
  };
  const float standing = height();
  const auto dock = Object::FindObjectOfType<PlayerDockStation>();
  // The dock is held anew in each frame until it has him. The limit of 120 frames keeps the test
  // from hanging if that never happens.
  for (int frame = 0; frame < 120 && !player.motor->held; ++frame) {
    dock->Hold();
    world.Step();
  }
  world.Run(1);
  EXPECT_LT(height(), standing - 0.3f);
  world.Run(2);
  EXPECT_TRUE(player.runMode);
  EXPECT_NEAR(height(), standing, 0.05f);
  EXPECT_EQ(dock->lever->LocalRotation(), Quaternion::Identity) << "it can be pulled again";
}

TEST_F(Base, LetsNobodyThroughADoorThatHasClosedBehindHim) {
  const auto doors = AnimatorBoolSwitch::Instance();
  doors->OpenBoth();
  EXPECT_FALSE(doors->exitBlocker->enabled());
  // The blocker was just seen to be off, so the next check can't pass on one that never changes.
  doors->CloseEntry();
  EXPECT_TRUE(doors->exitBlocker->enabled());
}

TEST_F(Base, ShowsTheWeaponsThatHeCarries) {
  const auto rack = world.Create<WeaponSlotsView>();
  for (int i = 0; i < 4; ++i) rack->slots.push_back(world.Create("Slot")->transform);
  // Steps one frame before it counts, so that a change of models has taken effect. A model is a
  // child of its slot.
  const auto shown = [&] {
    world.Step();
    std::vector<int> models;
    for (const auto& slot : rack->slots) models.push_back(slot->ChildCount());
    return models;
  };
  // Slots count from 0, so this one is the third: 0, 0, 1, 0.
  Player().GetEquipSlot(2)->Equip(Resources::Load<WeaponItem>("weapons/finch"));
  rack->ShowEquipped();
  EXPECT_THAT(shown(), testing::ElementsAre(0, 0, 1, 0));
  // The set fills the first two slots and must also take the finch out of the third.
  rack->ShowSet(Resources::Load<ContentCatalog>("characters/Strider"));
  EXPECT_THAT(shown(), testing::ElementsAre(1, 1, 0, 0));
}

/// Levels lie to any side of it.
TEST_F(Base, ShowsTheSameSideOfWhatItSellsWhereverItArrives) {
  const auto lift = RunFlowController::Instance()->transform;
  const auto offer = lift->Find("Counter/Stand/Turntable");
  // Kept in the lift's own space. After the half turn, an offer that held on to its direction in
  // the world would show its other side.
  const Vector3 before = lift->InverseTransformDirection(offer->Forward());
  lift->SetEulerAngles(lift->EulerAngles() + Vector3(0, 180, 0));
  world.Step();
  EXPECT_LT(Vector3::Angle(before, lift->InverseTransformDirection(offer->Forward())), 5);
}

TEST_F(Base, LeadsHimToTheSeatWhileItIsDark) {
  const auto way = world.Create<AnimatedHudElement>();
  way->focusTarget = way->focusPreset = world.Create("Lever", {1, 0.1f, -1000})->transform;
  way->seatTarget = way->seatPreset = world.Create("Seat", {3, 0.1f, -1000})->transform;
  // While he sits, his eyes are to be 1 above him, which is the height expected below.
  way->cameraOffset = {0, 1, 0};
  const auto height = [] {
    return Player().cameraRig->transform->Position().y - Player().transform->Position().y;
  };
  world.Run(0.1f);
  const float standing = height();
  way->Use();
  world.Run(1.2f);
  EXPECT_FALSE(Player().inputHandler->inputAllowed);
  EXPECT_NEAR(height(), 1, 0.05f) << "he sits";
  world.Run(2);
  EXPECT_NEAR(height(), standing, 0.05f);
  EXPECT_NEAR(Player().transform->Position().x, 3, 0.1f);
  EXPECT_TRUE(Player().inputHandler->inputAllowed);
}

/// Whoever chooses at once is still on his way up.
TEST(Ride, TurnsOffSoftly) {
  World world;
  const auto cabin = world.Create();
  // Compares the speed of each step with that of the step before and allows a change of 20. It
  // returns the last speed, so that a second ride can be measured against the first.
  const auto follow = [&](Ride<Vector3> ride, int steps, float speed) {
    constexpr float kStep = 1 / 60.f;
    for (int i = 0; i < steps; ++i) {
      const Vector3 before = cabin->transform->Position();
      ride.Step(kStep);
      const float now = (cabin->transform->Position().y - before.y) / kStep;
      EXPECT_NEAR(now, speed, 20) << i;
      speed = now;
    }
    return speed;
  };
  // 120 steps of 1/60 s are 2 s, half of the ride, where it is faster than its average of 500 / 4
  // = 125.
  const float speed = follow({cabin, {0, 500, 0}, {.duration = 4}}, 120, 0);
  EXPECT_GT(speed, 200);
  Ride<Vector3> back(cabin, {}, {.duration = 4});
  // Without this the way back would start from rest, and its first step would differ from the
  // speed so far by far more than 20.
  back.ComeWith({0, speed, 0});
  // Four seconds are 240 steps. One more makes up for rounding in the sum, so that the end is met
  // exactly.
  follow(back, 241, speed);
  EXPECT_EQ(cabin->transform->Position(), Vector3::Zero);
}

}  // namespace
}  // namespace halvorn

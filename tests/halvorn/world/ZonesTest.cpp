/*
 * Puts the player and machines into zones and onto devices that throw, carry, pull, hurt or
 * disarm, and checks both that these act and that they leave alone whoever is beside them, dead,
 * or reached only by his blade. Make builds a bare trigger zone, while whole devices come from
 * prefabs. Most tests set the player down with SetPosition, run the world, and compare his
 * position, speed or health. Where several cases share a test, he is set down anew for each.
 */
#include "halvorn/world/zones/PlayerStateZone.h"

#include <algorithm>

#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/util/time/TimeScaleUtility.h"
#include "halvorn/world/zones/KillVolume.h"
#include "halvorn/world/zones/LaunchPad.h"
#include "halvorn/world/zones/PushEffects.h"
#include "halvorn/world/zones/SafetyNet.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Zones : public Arena {
 protected:
  // Gives a trigger box of 4 on each side, so it reaches 2 each way: a zone at z = 20 covers 18 to
  // 22. The collider is complete before the zone is added to it.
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
  // Without activate the zone does the opposite and brings him back into play. It is entered
  // first, when he isn't out, and must do nothing then.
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
  // The zone has to know him also as the child of something else.
  player->transform->SetParent(world.Create("Cabin")->transform);  // it has just carried him here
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
  // Two throws, about 3 s apart, but health goes only from 5 to 6: the second comes too soon to
  // heal him again.
  EXPECT_EQ(player->damageHandler->health, 6);
}

TEST_F(Zones, CarryThePlayerAsFastWhereTwoBeltsMeet) {
  world.Spawn("devices/belt", {0, 0, 20});
  world.Spawn("devices/belt", {12, 0, 20});
  player->motor->SetPosition({-4, 0.1f, 20});
  // Waits until he has been carried to the given x, then takes his mean speed over 0.2 s. The
  // place has to lie ahead of him on the belts, since the loop ends only there.
  const auto speedAt = [&](float place) {
    while (Position().x < place) world.Step();
    const float before = Position().x;
    world.Run(0.2f);
    return (Position().x - before) / 0.2f;
  };
  const float usual = speedAt(4);
  EXPECT_GT(usual, 3);
  // 6 lies midway between the two belts. Pushes from both at once must not add up to a higher
  // speed.
  EXPECT_NEAR(speedAt(6.5f), usual, 0.4f);
}

TEST_F(Zones, CarryNobodyBesideABelt) {
  world.Spawn("devices/belt", {0, 0, 20});
  // Only 0.4 lies between the two cases: at 1.4 from the middle line he is still on the belt, at
  // 1.8 he is not.
  for (const auto& [aside, isCarried] : {std::pair(1.4f, true), {1.8f, false}}) {
    // Takes away the speed that the belt gave him in the round before.
    player->motor->Stop();
    player->motor->SetPosition({-3, 0.2f, 20 + aside});
    world.Run(0.5f);
    EXPECT_EQ(Position().x > -2.8f, isCarried) << aside;
  }
}

TEST_F(Zones, DoNothingForTheDead) {
  world.Spawn("devices/spring", {0, 0, 20});
  Make<PlayerStateZone>({0, 1, 20})->activate = true;
  player->motor->SetPosition({0, 4, 20});
  // With his protection used up, damage equal to his health kills him at once.
  player->lethalProtectionUsed = true;
  player->damageHandler->ApplyDamage({.amount = player->damageHandler->health});
  world.Run(1.5f);
  // The camera is followed down to make sure that he has reached the zones; if he hadn't, the
  // checks below would prove nothing.
  ASSERT_LT(player->cameraRig->transform->Position().y, 1.5f) << "he has fallen into them";
  EXPECT_EQ(player->damageHandler->health, 0);
  EXPECT_FALSE(player->outOfPlay);
}

TEST_F(Zones, DoNothingForWhomOnlyABladeReachesThem) {
  Box({0, 1, 1}, {10, 0.6f, 0.2f});  // a rail
  world.Spawn("devices/spring", {0, 0, 2.9f});
  const auto coin = world.Spawn("props/coin", {0, 1, 2.2f});
  // The volume begins at z = 1.7, behind the rail, so his stroke reaches into it while he himself
  // stays out.
  Make<KillVolume>({0, 1, 3.7f});
  player->GetEquipSlot(0)->Equip(Resources::Load<WeaponItem>("weapons/shrike"));
  world.Run(0.5f);
  Fire(0.3f);
  EXPECT_LT(Highest(1), 0.5f);
  EXPECT_EQ(player->HealthFraction(), 1);
  EXPECT_TRUE(coin);
  // Added only now, so the second stroke tests it after the first has been checked against the
  // other things.
  Make<PlayerStateZone>({0, 1, 3.7f})->activate = true;
  Fire(0.3f);
  EXPECT_FALSE(player->outOfPlay);
}

TEST_F(Zones, ThrowWhoeverJumpsOrDashesWithThemAsHigh) {
  world.Spawn("devices/spring", {0, 0, 20});
  const std::pair<const char*, float> cases[] = {{"Jump", 1}, {"Dash", 1}, {"Dash", 0.3f}};
  for (const auto& [press, pace] : cases) {
    TimeScaleUtility::SetTimeScale(pace);
    player->motor->SetPosition({0, 1.1f, 20});
    // 0.15 s of slowed time: at a pace of 0.3 this runs for 0.5 s, and he is at the same point of
    // the throw as at full speed.
    world.Run(0.15f / pace);
    ASSERT_GT(player->motor->Velocity().y, 10) << "he is on his way";
    Hold(press, 0.1f);
    // The press falls into the throw and must not use up the jump he has in the air.
    EXPECT_EQ(player->jumpAbility->RemainingJumps(), 1) << "for when he is up there";
    // About 6, whichever button he pressed and however slow time runs.
    EXPECT_NEAR(Highest(1 / pace), 6, 0.6f) << press << " at " << pace;
    world.Run(1 / pace);
  }
}

TEST_F(Zones, CarryThePlayerUpInALift) {
  world.Spawn("devices/lift", {0, 0, 20});
  // Set down 1.6 off the middle, so the lift has to take him from there, too.
  player->motor->SetPosition({1.6f, 0.5f, 20});
  float highest = 0;
  for (int i = 0; i < 120; ++i) {
    world.Run(0.1f);
    // The highest point in 12 s is kept, so it doesn't matter where he is at the end.
    highest = std::max(highest, Position().y);
  }
  EXPECT_NEAR(highest, 32, 0.5f);
}

TEST_F(Zones, ThrowThePlayerAlongAPad) {
  const auto pad =
      world.Spawn("devices/launch-pad", {0, 0, 20})->GetComponentInChildren<LaunchPad>();
  // The preview is the path that the pad promises, and it must be up to date before the flight is
  // compared with it.
  pad->RebuildPreview();
  ASSERT_FALSE(pad->NeedsRebuild());
  const std::vector<Vector3>& promised = pad->PreviewPoints();
  const Vector3 top = *std::ranges::max_element(promised, {}, &Vector3::y);
  player->motor->SetPosition({0, 2, 20});
  // This runs the flight for 4 s, so afterwards he should have landed near the last point of the
  // preview.
  const float highest = Highest(4);
  EXPECT_NEAR(highest, top.y, 1);
  EXPECT_NEAR(Position().z, promised.back().z, 2);
}

TEST_F(Zones, TakeWhoeverStepsOnThemFromAnySideAndNobodyBesideThem) {
  // For each device a distance from its middle at which it must act, and one at which it must not.
  // The lift comes twice, to try two places on it.
  const std::tuple<const char*, float, float> devices[] = {{"devices/spring", 1.7f, 2},
                                                           {"devices/launch-pad", 1.7f, 2.1f},
                                                           {"devices/lift", 3.1f, 3.7f},
                                                           {"devices/lift", 2.85f, 3.7f}};
  for (const auto& [device, on, beside] : devices) {
    // The slanting angles find a square trigger under a round device: its corners would take him
    // where he stands beside it.
    for (const float angle : {0, 45, 90, 180, 225}) {
      for (const float distance : {on, beside}) {
        const auto thing = world.Spawn(device, {0, 0, 20});
        const Vector3 way = Quaternion::Euler(0, angle, 0) * Vector3::Forward * distance;
        player->motor->Stop();
        player->motor->SetPosition(Vector3(0, 0.5f, 20) + way);
        const auto disc = thing->transform->Find("Disc");
        world.Run(0.1f);
        // A device with a Disc is judged by how far that rises, the others by how far the player
        // does.
        const float before = disc ? disc->Position().y : Position().y;
        const float highest = Highest(1);
        const float rise = (disc ? disc->Position().y : highest) - before;
        EXPECT_EQ(rise > 0.2f, distance == on) << device << " " << distance << " m at " << angle;
        Object::Destroy(thing);
        // Back to the start for 2 s, so that no throw or fall carries over into the next of the 40
        // cases.
        player->motor->SetPosition({0, 0.1f, 0});
        world.Run(2);
      }
    }
  }
}

TEST_F(Zones, HurtNobodyWhoJumpsAsHeIsThrown) {
  world.Spawn("devices/launch-pad", {0, 0, 20});
  player->motor->SetPosition({0, 2, 20});
  world.Run(0.45f);
  // The jump is held just as the pad throws him. He must still fly above 20 and land unhurt within
  // the 4 s.
  Hold("Jump", 0.5f);
  EXPECT_GT(Highest(4), 20);
  EXPECT_TRUE(player->motor->Grounded());
  EXPECT_EQ(player->damageHandler->health, player->damageHandler->maxHealth);
}

TEST_F(Zones, GiveTheJumpInTheAirBackToWhomTheyThrow) {
  for (const char* device : {"devices/launch-pad", "devices/spring"}) {
    const auto thrower = world.Spawn(device, {0, 0, 20});
    player->motor->Stop();
    player->motor->SetPosition({0, 12, 20});
    world.Run(0.6f);
    Hold("Jump", 0.1f);
    // His jump in the air is spent before he comes down on the device, so the one he has
    // afterwards must come from the throw.
    ASSERT_EQ(player->jumpAbility->RemainingJumps(), 0);
    while (Position().y > 1.5f) world.Step();
    EXPECT_GT(Highest(0.5f), 4) << device;
    EXPECT_EQ(player->jumpAbility->RemainingJumps(), 1) << device;
    Object::Destroy(thrower);
  }
}

TEST_F(Zones, DontThrowWhoeverWasHeldThere) {
  world.Spawn("devices/belt", {0, 0, 20});
  player->motor->SetPosition({-5, 0.3f, 20});
  // The belt runs under him for 1.5 s while he can't move. Its push must not pile up: once free he
  // sets off at a speed below 3.
  player->LockControl();
  world.Run(1.5f);
  player->UnlockControl();
  world.Run(0.2f);
  EXPECT_GT(player->motor->Velocity().x, 0.5f);
  EXPECT_LT(player->motor->Velocity().x, 3);
}

TEST_F(Zones, PullThePlayer) {
  const auto field = world.Create<PlayerPushField>({0, 1, 30});
  // The pull grows over the first second, so his place is noted after 0.1 s, when he has hardly
  // moved, and compared 2 s later.
  field->rampTime = 1;
  field->farStrength = 0.01f;  // everywhere, as nobody gave it radii
  world.Run(0.1f);
  const float slow = Position().z;
  world.Run(2);
  EXPECT_GT(Position().z, slow + 3);
}

TEST_F(Zones, KillWhatHasHitPoints) {
  Make<KillVolume>({0, 1, 20});
  Make<KillVolume>({0, 1, 40});
  const auto body = world.Create<DamageableBody>({0, 1, 40});
  body->gameObject->layer = Layer::Actor;
  body->health = 20;
  body->gameObject->AddComponent<SphereCollider>();
  body->gameObject->AddComponent<Rigidbody>()->useGravity = false;
  world.Run(0.2f);
  EXPECT_FALSE(body) << "all that it had";
  // A body of 20 must still die in the same 0.2 s with this factor at 0.5.
  CheatCommands::rewardFactor = 0.5f;
  const auto tough = world.Create<DamageableBody>({0, 1, 40});
  tough->gameObject->layer = Layer::Actor;
  tough->health = 20;
  tough->gameObject->AddComponent<SphereCollider>();
  tough->gameObject->AddComponent<Rigidbody>()->useGravity = false;
  world.Run(0.2f);
  EXPECT_FALSE(tough) << "whatever protects it";
  // The volume at 20 has been waiting for him; the bodies died in the one at 40.
  Enter(20);
  EXPECT_LT(player->damageHandler->health, 10);
}

TEST_F(Zones, KillWhoeverStays) {
  Make<KillVolume>({0, 1, 40});
  std::vector<Ref<DamageableBody>> bodies;
  for (const float x : {-1.f, 1.f}) {
    const auto body = bodies.emplace_back(world.Create<DamageableBody>({x, 1, 40}));
    body->gameObject->layer = Layer::Actor;
    body->health = 20;
    body->invulnerable = true;
    body->gameObject->AddComponent<SphereCollider>();
    body->gameObject->AddComponent<Rigidbody>()->useGravity = false;
  }
  world.Run(0.5f);
  EXPECT_TRUE(bodies[0] && bodies[1]);
  // It is already inside and doesn't enter anew, so the volume has to keep trying those who stay.
  // The first body stays protected and must not draw the blow away from the second.
  bodies[1]->invulnerable = false;
  world.Run(0.5f);
  EXPECT_TRUE(bodies[0]);
  EXPECT_FALSE(bodies[1]) << "whatever else lies there";
}

TEST_F(Zones, KillThePlayerAlsoWhereLittleHurtsHim) {
  world.Create<SaveFiles>();
  world.Create<SaveManager>()->profile.difficultyIndex = 0;
  Make<KillVolume>({0, 1, 40});
  Enter(40);
  // The first blow leaves him alive even here. He stays inside, and the volume has to finish him
  // within 3 s.
  EXPECT_FALSE(player->IsDead()) << "he has a last chance";
  world.Run(3);
  EXPECT_TRUE(player->IsDead());
}

TEST_F(Zones, BringWhoeverFallsOutOfTheirHallBack) {
  const Vector3 beginning = Position();
  world.Create<SafetyNet>();
  // A step in his own hall before he is moved off the floor.
  world.Step();
  player->motor->SetPosition({150, 5, 0});  // beside the floor
  float lowest = 0;
  for (int frame = 0; frame < 400; ++frame) {
    world.Step();
    // Shows that he really fell below -35; his place at the end alone would also fit a player who
    // never left.
    lowest = std::min(lowest, Position().y);
  }
  EXPECT_LT(lowest, -35);
  EXPECT_LT(Vector3::Distance(Position(), beginning), 0.3f);
}

TEST_F(Zones, ThrowMachinesAway) {
  const auto knock = Make<ContactKnockback>({0, 1, 20});
  knock->pushSpeed = 30;
  const auto machine = world.Create<StunnableBody>({0, 1, 15});
  machine->gameObject->layer = Layer::Actor;
  machine->gameObject->AddComponent<SphereCollider>();
  const auto body = machine->gameObject->AddComponent<Rigidbody>();
  body->useGravity = false;
  // At 5 a second it goes from 15 to about 19 in 0.8 s, which is well inside the zone that starts
  // at 18.
  body->SetVelocity({0, 0, 5});
  world.Run(0.8f);
  EXPECT_GT(body->Velocity().z, 0) << "not armed";
  body->SetPosition({0, 1, 15});
  world.Run(0.2f);
  // Armed when the machine is at about 16, still outside, so that it enters an armed zone.
  knock->armed = true;
  world.Run(0.8f);
  EXPECT_LT(body->Velocity().z, 0);
}

TEST_F(Zones, ThrowAMachineOfManyPartsOnce) {
  const auto runner = world.Spawn("enemies/runner/runner", {0, 0.5f, 30})->transform;
  world.Run(1);
  // 3 to its left, so the push goes along x. A push for each of its parts would add up and throw
  // it too high or too far.
  world.Spawn("props/toll", runner->Position() - Vector3{3, 0, 0});
  float highest = 0;
  for (int i = 0; i < 20; ++i) {
    world.Run(0.1f);
    highest = std::max(highest, runner->Position().y);
  }
  EXPECT_LT(highest, 4);
  EXPECT_NEAR(runner->Position().x, 12, 7);
}

TEST_F(Zones, PullMachinesTogetherUntilItBurstsUnderThem) {
  const auto room = Make<Room>({0, 0, 0});
  room->volume = room->GetComponent<BoxCollider>();
  // The room reaches 90 each way from the middle, so the player at z = -95 is outside, while the
  // machines around z = 40 are inside.
  room->GetComponent<BoxCollider>()->SetSize({180, 60, 180});
  level->levelRooms.push_back(room);
  std::vector<Ref<Transform>> darts;
  for (const float far : {8.f, 14.f, 25.f})
    darts.push_back(world.Spawn("enemies/dart/dart", {far, 1.5f, 40})->transform);
  const auto gunner = world.Spawn("enemies/gunner/gunner", {0, 0, 47});  // it stands fast
  player->motor->SetPosition({0, 0.1f, -95});  // he has run out of the room
  world.Run(0.2f);
  const auto middle = world.Spawn("gadgets/devices/dawn", {0, 0.5f, 40})->transform->Position();
  world.Run(1);
  // Only 7 away, yet it must not be pulled off its feet like the darts.
  EXPECT_FALSE(gunner->GetComponent<StunnableBody>()->isStunned);
  world.Run(0.9f);
  for (const auto& dart : darts) {
    EXPECT_LT(Vector3::Distance(dart->Position(), middle), 2);
    // Enough health to outlive the burst, so that one can see how far it throws them.
    dart->GetComponentInChildren<DamageableBody>()->health = 100;
  }
  world.Run(1);
  for (const auto& dart : darts) EXPECT_GT(Vector3::Distance(dart->Position(), middle), 3);
  // It wasn't pulled, but the burst reaches it and destroys it.
  EXPECT_FALSE(gunner);
}

}  // namespace
}  // namespace halvorn

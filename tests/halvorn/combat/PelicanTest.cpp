/*
 * Checks a weapon that draws a loose body to the player, carries it beside his view and throws it
 * with the next shot. A typical test equips it with Take, catches a crate or small machine with
 * Seize, runs the world until the thing has arrived, and then aims, fires, changes weapon or
 * alters the surroundings. Seize returns a handle whose IsHeld and IsFlying tell which state the
 * body is in. Walls and targets that would stand between him and the body are added only after it
 * has been seized. Refs turn false once their object is destroyed, which is how breakage is
 * detected.
 */
#include "engine/audio/SoundEngine.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/bodies/HeldPhysicsObject.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/projectiles/GrappleHook.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/util/time/TimeScaleUtility.h"
#include "tests/halvorn/combat/ShootingRange.h"

namespace halvorn {
namespace {

/// What he seizes, carries and throws with it.
class Pelican : public ShootingRange {};

TEST_F(Pelican, GrabsCarriesAndThrowsThroughNoWall) {
  const auto hand = Take("weapons/pelican");
  const auto crate = Crate({0, 0.6f, 12});
  const auto held = Seize(*crate);
  ASSERT_TRUE(held->IsHeld());
  EXPECT_EQ(hand->heldObject, held);
  world.Run(1);
  EXPECT_LT(Vector3::Distance(crate->Position(), Position()), 6);

  // The second target stands two metres behind the first, with a wall only 0.05 m thick between
  // them. A fast crate that skipped over the wall between two steps would hurt it.
  const auto victim = Target({0, 1.5f, 30}, 100), sheltered = Target({0, 1.5f, 32}, 100);
  Box({0, 2, 31}, {8, 6, 0.05f});
  Aim({0, 1.5f, 30});
  // A plain throw of a crate costs a target 9, as the tests that expect 91 show. Twice that is 18,
  // hence the 82 below.
  player->body->damageFactor = 2;
  Fire(0.1f);
  EXPECT_TRUE(held->IsFlying());
  EXPECT_FALSE(hand->heldObject);
  world.Run(1.5f);
  EXPECT_EQ(victim->health, 82) << "one and a half times what the crate can take, twice as hard";
  EXPECT_EQ(sheltered->health, 100);
  EXPECT_FALSE(crate) << "it broke of that";
}

/// Or it would lie there white from then on.
TEST_F(Pelican, LetsGoOfWhatWasJustHitWithItsOwnLook) {
  // The material is noted before the hit. If the weapon took the look at the moment of seizing for
  // the crate's own, it would give back the flash when it lets go.
  const auto crate = Crate({0, 0.6f, 12});
  const auto look = crate->GetComponent<Renderer>();
  const auto own = look->sharedMaterial();
  Take("weapons/pelican");
  crate->GetComponent<DamageableBody>()->TakeDamage(1);
  world.Step();
  ASSERT_NE(look->sharedMaterial(), own) << "it flashes";
  ASSERT_TRUE(Seize(*crate)->IsHeld());
  world.Run(1);
  EXPECT_EQ(look->material()->Name(), "held");
  // Taking another weapon makes this one let go, and only then may the original shared material
  // return.
  Take("weapons/jay");
  world.Run(1);
  EXPECT_EQ(look->sharedMaterial(), own);
}

/// It may hang in another hall than he stands in.
TEST_F(Pelican, KeepsAWispHoweverLongHeWaitsInADoor) {
  world.Spawn("enemies/lantern/lantern", {0, 2, 300});  // or the level would be over
  Take("weapons/pelican");
  const auto wisp = world.Spawn("enemies/dart/wisp", {0, 2, 8})->GetComponent<Rigidbody>();
  ASSERT_TRUE(Seize(*wisp)->IsHeld());
  Aim({0, 1.6f, 60});
  world.Run(1);

  // The hall's centre lies 9 m behind him and its volume reaches 10 m each way, so he stands one
  // metre inside its front face while the wisp ahead of him hangs outside.
  const auto hall = world.Create("Hall", Position() - Vector3::Forward * 9);
  // The hall is put together while inactive and switched on only when its volume, Room and spawn
  // point are in place, so the Room never runs without its volume.
  hall->SetActive(false);
  const auto volume = hall->AddComponent<BoxCollider>();
  volume->SetSize({20, 20, 20});
  volume->SetEnabled(false);
  hall->AddComponent<Room>()->volume = volume;
  GameObject::Create("Spot", hall->transform)->AddComponent<ActorSpawnPoint>();
  hall->SetActive(true);
  float smallest = 1;
  // The scale is looked at after every one of the 720 frames, because a wisp that shrank and grew
  // back would look untouched at the end.
  for (int frame = 0; frame < 12 * 60; ++frame) {
    world.Step();
    smallest = std::min(smallest, wisp->transform->LocalScale().x);
  }
  // These two make sure the doorway situation really came about. Without them the scale would also
  // stay 1 if he had never entered the hall.
  ASSERT_TRUE(player->GetCurrentRoom());
  ASSERT_FALSE(player->IsInCurrentArea(wisp->gameObject));
  EXPECT_EQ(smallest, 1);
}

TEST_F(Pelican, ShowsHimTheSameSideOfWhatItHolds) {
  Take("weapons/pelican");
  const auto crate = Crate({0, 0.6f, 12});
  ASSERT_TRUE(Seize(*crate)->IsHeld());
  world.Run(1);
  const Transform& eye = *player->cameraRig->transform;
  // The crate's forward direction as the eye sees it. It stays the same only if the crate turns
  // along with him.
  const auto side = [&] { return eye.InverseTransformDirection(crate->transform->Forward()); };
  const Vector3 before = side();
  // Ninety steps of one degree make a quarter turn. A crate that kept its direction in the world
  // would end 90 degrees off, far beyond the 5 allowed.
  for (int turn = 0; turn < 90; ++turn) {
    player->cameraRig->SnapRotation({eye.EulerAngles().x, eye.EulerAngles().y + 1});
    world.Step();
  }
  EXPECT_LT(Vector3::Angle(before, side()), 5);
}

TEST_F(Pelican, ThrowsSmallMachinesAtOthers) {
  world.Create<SoundEventManager>();
  Take("weapons/pelican");
  for (const std::string_view name : {"burr/burr", "runner/runner"}) {
    SCOPED_TRACE(name);
    const auto machine = world.Spawn("enemies/" + std::string(name), {0, 0.8f, 12});
    const auto victim = Target({0, 0.5f, 25}, 100);  // down there, and none breaks on the floor
    const auto held = Seize(*machine->GetComponent<Rigidbody>());
    ASSERT_TRUE(held->IsHeld());
    world.Run(1);
    EXPECT_TRUE(machine->GetComponent<StunnableBody>()->isStunned);
    // The machine hangs close to him for a second and must not have hurt him in that time.
    EXPECT_EQ(player->HealthFraction(), 1);
    Aim(victim->transform->Position());
    // The capture starts after the seizing, so the single event counted below belongs to the throw
    // and what follows it.
    SoundCapture sounds;
    Fire(0.1f);
    world.Run(2);
    EXPECT_LT(victim->health, 98);
    EXPECT_FALSE(machine);
    EXPECT_EQ(std::ranges::count(sounds.Events(), "Foe_Beaten"), 1);
    // The next machine gets a target of its own in the same place, so this one has to go first.
    Object::Destroy(victim->gameObject);
  }
}

/// Such as cases, coins that leap out of something, and the unseen sole of the Walker.
TEST_F(Pelican, ThrowsThroughWhatNoShotMeets) {
  Take("weapons/pelican");
  const auto victim = Target({0, 1.5f, 20}, 100);
  // The sphere encloses the target from 5 m away, so a throw that collided with this layer would
  // end at z 15 and never reach z 20.
  const auto sole = world.Create<SphereCollider>({0, 1.5f, 20});
  sole->SetRadius(5);
  sole->gameObject->layer = Layer::Shell;
  // This half-metre box spans x 0.15 to 0.65, while a crate flying along the middle reaches 0.6 m
  // to either side. It would be knocked or broken here if the layer counted.
  Box({0.4f, 0.9f, 12}, Vector3::One / 2)->gameObject->layer = Layer::Shell;
  const auto crate = Crate({0, 0.6f, 6});
  ASSERT_TRUE(Seize(*crate)->IsHeld());
  world.Run(1);
  Aim(victim->transform->Position());
  // The button is pressed by hand instead of through Fire, so that the loop can read the crate's
  // rotation from the very first step of the flight.
  InputEvents::SetAction("Fire1");
  const Quaternion turn = crate->Rotation();
  float turned = 0;  // degrees; on its corner it would break on the floor
  for (int frame = 0; frame < 60; ++frame) {
    world.Step();
    // The crate may break on the target within these frames, so its rotation is read only while it
    // exists. The largest angle is kept, since a tumble could end near where it began.
    if (crate) turned = std::max(turned, Quaternion::Angle(turn, crate->Rotation()));
  }
  InputEvents::SetAction("Fire1", 0);
  EXPECT_LT(victim->health, 100);
  EXPECT_LT(turned, 2);
}

/// It rolled through the whole hall like a ball.
TEST_F(Pelican, LetsGoOfABurrThatStaysNearWhoeverPushesIt) {
  player->noiseSuppressed = true;
  Take("weapons/pelican");
  const auto burr = world.Spawn("enemies/burr/burr", {0, 0, 8})->GetComponent<Rigidbody>();
  ASSERT_TRUE(Seize(*burr)->IsHeld());
  world.Run(1);
  Take("weapons/jay");
  world.Run(1);
  burr->AddForce({0, 0, 5}, ForceMode::VelocityChange);
  world.Run(3);
  // After three seconds the push of 5 m/s must have died away, and the burr must stand within
  // about 26 degrees of upright, as the cosine of that is 0.9.
  EXPECT_LT(burr->Velocity().Magnitude(), 0.1f);
  EXPECT_GT(burr->transform->Up().y, 0.9f);
}

/// Its limp legs would turn it over, and on a fast screen spin it on and on.
TEST_F(Pelican, HoldsARunnerUprightAtAnyFrameRate) {
  Take("weapons/pelican");
  const auto runner =
      world.Spawn("enemies/runner/runner", {0, 0.8f, 12})->GetComponent<Rigidbody>();
  ASSERT_TRUE(Seize(*runner)->IsHeld());
  const auto shin = runner->transform->Find("Legs/Left shin");
  // Four seconds at this step make about 960 frames. Whatever is corrected once per frame, and not
  // by elapsed time, acts far more strongly here than at the usual rate.
  const float frame = 1 / 240.f;
  for (float now = 0; now < 4; now += frame) world.Step(frame);
  EXPECT_GT(runner->transform->Up().y, 0.95f);
  // The shin is a rigid body of its own, so the trunk could be upright while the legs still whirl.
  EXPECT_LT(shin->GetComponent<Rigidbody>()->Velocity().Magnitude(), 0.5f);
}

/// He turns as quickly as ever.
TEST_F(Pelican, TurnsWhatItHoldsAlongInSlowMotionToo) {
  Take("weapons/pelican");
  const auto crate = Crate({0, 0.6f, 12});
  Seize(*crate);
  Aim({0, 1.7f, 30});
  world.Run(1);
  const Transform& eye = *player->cameraRig->transform;
  const Vector3 held = eye.InverseTransformPoint(crate->Position());
  TimeScaleUtility::SetTimeScale(0.2f);
  // Thirty frames of 3 degrees turn him by 90. If the crate followed at the slowed pace of the
  // game, it would be left behind, and its place as seen from the eye would drift by more than 0.8
  // m.
  for (int frame = 1; frame <= 30; ++frame) {
    player->cameraRig->SnapRotation({0, frame * 3.f});
    world.Step();
  }
  EXPECT_LT(Vector3::Distance(eye.InverseTransformPoint(crate->Position()), held), 0.8f);
}

TEST_F(Pelican, LetsGoOfWhatItHoldsBeforeAWallAndWhenItIsPutAway) {
  Take("weapons/pelican");
  const auto crate = Crate({0, 0.6f, 12});
  Seize(*crate);
  world.Run(1);
  // The wall appears 2 m in front of him once the crate is already held. There is little room left
  // ahead, so the crate has to move to his side without passing through.
  Box({0, 2, 2}, {20, 4, 0.05f});
  Aim({0, 1.5f, 30});
  world.Run(0.3f);
  const Transform& eye = *player->cameraRig->transform;
  EXPECT_GT(eye.InverseTransformPoint(crate->Position()).x, 1) << "beside him, not in his view";
  Take("weapons/finch");
  world.Run(3);
  ASSERT_TRUE(crate);
  // Letting go must not drop it beyond the wall, and the height check shows that it really fell
  // instead of hanging on.
  EXPECT_LT(crate->Position().z, 2) << "on his side of the wall";
  EXPECT_LT(crate->Position().y, 1);
  EXPECT_FALSE(crate->GetComponent<HeldPhysicsObject>()->IsHeld());
}

TEST_F(Pelican, HoldsOneThingOverEachHand) {
  for (const int hand : {0, 1, 2, 3})
    player->GetEquipSlot(hand)->Equip(Resources::Load<WeaponItem>("weapons/pelican"));
  const Transform& eye = *player->cameraRig->transform;
  std::vector<Ref<Rigidbody>> held;
  for (const char* button : {"Fire1", "Fire2", "Fire3", "Fire4"}) {
    // Counts 0 to 3 give 1, -1, -1, 1: the first and last hand hold on the positive x side, the
    // two between on the other. Multiplying by this sign lets one check below serve both sides.
    const float side = held.size() % 3 == 0 ? 1 : -1;
    const auto crate = Crate({side * 2, 0.6f, 12});
    Aim(crate->Position());
    Fire(0.1f, button);
    Aim({0, 1.7f, 30});
    world.Run(1);
    EXPECT_GT(eye.InverseTransformPoint(crate->Position()).x * side, 1);
    // Two hands share each side, so the crates there need places of their own.
    for (const auto& other : held)
      EXPECT_GT(Vector3::Distance(other->Position(), crate->Position()), 1) << "not in one another";
    held.push_back(crate);
  }
}

/// It lags behind, and would fly into his back.
TEST_F(Pelican, ThrowsAheadAsSoonAsHeHasTurnedRound) {
  Take("weapons/pelican");
  const auto crate = Crate({0, 0.6f, 12});
  const auto victim = Target({0, 1.5f, -15}, 100);
  Seize(*crate);
  Aim({0, 1.5f, 30});
  world.Run(1);
  Aim(victim->transform->Position());
  // Nothing runs between the turn and the shot. The crate still hangs where he looked before,
  // which is now behind him, and the throw has to cope with that.
  Fire(0.1f);
  world.Run(1);
  EXPECT_LT(victim->health, 100);
}

/// Or it would burst on that as it leaves his hand.
TEST_F(Pelican, ThrowsAheadWhereAWallRunsBesideHim) {
  Take("weapons/pelican");
  for (const char* thing : {"props/crate", "enemies/runner/runner"}) {
    const auto body = world.Spawn(thing, {0, 0.8f, 12})->GetComponent<Rigidbody>();
    world.Run(0.2f);
    ASSERT_TRUE(Seize(*body)->IsHeld());
    world.Run(1);
    // The wall's near face is at x 0.9 and it runs from z -4 to 4, so it takes up the room at his
    // side where a held thing usually hangs.
    const auto wall = Box({1, 2, 0}, {0.2f, 5, 8});
    const auto victim = Target({0, 1.5f, 20}, 100);
    Aim(victim->transform->Position());
    world.Run(0.4f);
    Fire(0.1f);
    world.Run(1);
    EXPECT_LT(victim->health, 100) << thing;
    // Wall and target are cleared away so that the next thing can be seized at z 12 with nothing
    // in between.
    for (const auto& gone : {wall->gameObject, victim->gameObject}) Object::Destroy(gone);
  }
}

/// They stand about in stacks, and he takes the first one off.
TEST_F(Pelican, ThrowsPastTheCratesThatStandBesideHim) {
  Take("weapons/pelican");
  // A crate is 1.2 m wide, so this one starts at x 0.7 while the thrown one reaches x 0.6 if it
  // flies along the middle. That leaves only 0.1 m, and full damage of 9 shows that it wasn't
  // spent on the neighbour.
  for (const Vector3 beside : {Vector3(1.3f, 0.6f, 4), Vector3(1.3f, 0.6f, 6)}) {
    const auto crate = Crate({0, 0.6f, 12});
    ASSERT_TRUE(Seize(*crate)->IsHeld());
    world.Run(1);
    const auto other = Crate(beside);
    const auto victim = Target({0, 1.5f, 20}, 100);
    Aim(victim->transform->Position());
    world.Run(0.5f);
    Fire(0.1f);
    world.Run(1);
    EXPECT_EQ(victim->health, 91) << beside.z;
    Object::Destroy(victim->gameObject);
    if (other) Object::Destroy(other->gameObject);
  }
}

TEST_F(Pelican, ThrowsACrateThatHangsAskewPastTheFloor) {
  Take("weapons/pelican");
  const auto crate = Crate({0, 0.6f, 12});
  ASSERT_TRUE(Seize(*crate)->IsHeld());
  crate->SetRotation(Quaternion::Euler(45, 0, 35));  // on a corner
  // At a height of 0.7 m a level crate clears the floor by 0.1 m. One on its corner reaches down
  // as much as 1.04 m and would strike the floor first, so it must be straightened in time.
  const auto victim = Target({0, 0.7f, 11}, 100);
  Aim(victim->transform->Position());
  world.Run(1);
  Fire(0.1f);
  world.Run(1);
  EXPECT_EQ(victim->health, 91);
}

TEST_F(Pelican, ThrowsACrateOnASlopeAndOnStairs) {
  Take("weapons/pelican");
  constexpr float kRise = 0.33f;  // of a metre, for each towards z
  for (const bool isStairs : {false, true}) {
    const float up = isStairs ? 50 : 80;  // over the other one
    // Tilted by about 18 degrees, the one metre thick slab measures 0.53 m from its centre
    // straight up to its surface. Lowered by that much, it has its surface at exactly this height
    // where z is 0.
    if (!isStairs)
      Box({0, up - 0.53f, 0}, {60, 1, 60}, {-std::atan(kRise) * Mathf::kRad2Deg, 0, 0});
    // The stairs climb as steeply as the slope: each step is 0.6 m deep and 0.198 m higher than
    // the last.
    for (int step = -25; isStairs && step <= 25; ++step)
      Box({0, up - 2 + step * 0.6f * kRise, step * 0.6f}, {60, 4, 0.6f});
    constexpr Vector3 kUp(0, 0, 12), kAcross(12, 0, 0), kBoth(8, 0, 8);
    for (const Vector3 way : {kUp, kUp, kAcross, kBoth}) {  // once over what is left of another
      // He is put back above the same spot each time and given half a second to land, so one throw
      // doesn't change where the next starts.
      player->motor->SetPosition({0, up + 0.3f, 0});
      world.Run(0.5f);
      const auto crate = world.Spawn("props/crate", {0, up + 2.5f, 5})->GetComponent<Rigidbody>();
      ASSERT_TRUE(Seize(*crate)->IsHeld());
      world.Run(0.7f);
      // The target's height follows the ground. For 12 m uphill that is 0.6 + 12 * 0.33 = 4.56 m
      // above his level, and straight across it is just 0.6 m.
      const auto target = Target(Vector3(0, up + 0.6f + way.z * kRise, 0) + way);
      Aim(target->transform->Position());
      world.Run(0.6f);
      Fire(0.1f);
      world.Run(0.7f);
      // A target that broke counts as hit, and its health must not be read any more.
      EXPECT_TRUE(!target || target->health < 10) << isStairs << ' ' << way.x << ' ' << way.z;
    }
  }
}

TEST_F(Pelican, HoldsNothingBeforeHisEyeInACorner) {
  Take("weapons/pelican");
  const auto crate = Crate({0, 0.6f, 12});
  Seize(*crate);
  world.Run(1);
  const Transform& eye = *player->cameraRig->transform;
  Box({0, 3, 1.2f}, {20, 6, 0.2f});
  // The walls pile up: first only the one in front, then one at his right, then one at his left.
  // The side faces are 1.1 m from the middle, and in each stage he looks straight ahead and into
  // both corners.
  for (const float side : {0.f, 1.f, -1.f}) {  // the last wall closes the niche
    if (side != 0) Box({side * 1.2f, 3, 0}, {0.2f, 6, 20});
    for (const float turn : {0.f, 45.f, -45.f}) {
      Aim(eye.Position() + Quaternion::Euler(0, turn, 0) * Vector3::Forward * 9);
      world.Run(0.5f);
      // The crate's faces are 0.6 m from its centre, so at 0.8 m the eye stays out of a crate that
      // faces it squarely.
      EXPECT_GT(Vector3::Distance(eye.Position(), crate->Position()), 0.8f) << side << ", " << turn;
    }
  }
}

TEST_F(Pelican, LeavesHisViewFreeOfWhatItHoldsAsHeLooksDown) {
  Take("weapons/pelican");
  const auto crate = Crate({0, 0.6f, 12});
  ASSERT_TRUE(Seize(*crate)->IsHeld());
  const Transform& eye = *player->cameraRig->transform;
  constexpr float kHalf = 0.6f;  // metres, of the crate
  for (const float down : {26.f, 33.f, 40.f}) {
    player->cameraRig->SnapRotation({down, 0});
    world.Run(1);
    const Vector3 place = eye.InverseTransformPoint(crate->Position());
    // The bearing of the crate's centre less half the angle it covers, taken as a ball, gives its
    // inner edge. With the centre 2 m aside and 2 m ahead that is 45 - 12 = 33 degrees, well clear
    // of 18.
    const float edge = std::atan2(place.x, place.z) - std::asin(kHalf / place.Magnitude());
    EXPECT_GT(edge * Mathf::kRad2Deg, 18) << "as he looks down by " << down;
  }
}

TEST_F(Pelican, HitsWhoeverStandsRightBeforeHimWithWhatItHolds) {
  Take("weapons/pelican");
  for (const float far : {1.6f, 3.f, 6.f}) {
    const auto crate = Crate({0, 0.6f, 12});
    Seize(*crate);
    world.Run(1);
    // The target comes after the seizing, or it would stand between him and the crate at z 12. At
    // the nearest distance there is hardly room for the crate to fly at all, yet the full 9 must
    // be dealt.
    const auto victim = Target({0, 0.5f, far}, 100);
    Aim(victim->transform->Position());
    world.Run(0.5f);
    Fire(0.1f);
    world.Run(0.5f);
    EXPECT_EQ(victim->health, 91) << far << " m away";
    Object::Destroy(victim->gameObject);
  }
}

/// Or it would hang before his broken eye.
TEST_F(Pelican, LetsGoOfWhatItHoldsWhenHeDies) {
  Take("weapons/pelican");
  const auto held = Seize(*Crate({0, 0.6f, 12}));
  world.Run(1);
  ASSERT_TRUE(held->IsHeld());
  player->damageHandler->Kill({});
  world.Run(0.1f);
  EXPECT_FALSE(held->IsHeld());
}

TEST_F(Pelican, LetsGoOfWhatItHoldsWhenTheLevelIsOver) {
  Take("weapons/pelican");
  const auto held = Seize(*Crate({0, 0.6f, 12}));
  world.Run(1);
  ASSERT_TRUE(held->IsHeld());
  // The flag is set directly, so the weapon has to notice the end of the level by itself while the
  // button is left alone.
  level->levelCleared = true;
  world.Run(0.1f);
  EXPECT_FALSE(held->IsHeld());
}

/// Whoever flew outside had a crate before his eye, and no hand that held it.
TEST_F(Pelican, LowersWhatItHoldsWithTheHand) {
  Take("weapons/pelican");
  const auto crate = Crate({0, 0.6f, 12});
  const auto held = Seize(*crate);
  world.Run(1);
  // The wait is part of the check, so each change of state has half a second to move the crate in
  // or out of the 60 degrees around his gaze.
  const auto isSeen = [&] {
    world.Run(0.5f);
    const Transform& eye = *player->cameraRig->transform;
    return Vector3::Angle(eye.Forward(), crate->transform->Position() - eye.Position()) < 60;
  };
  EXPECT_TRUE(isSeen());
  // With true the crate has to leave his view and with false it returns. It is only lowered, which
  // is why it must still be held at the end.
  player->SetActiveState(true);
  EXPECT_FALSE(isSeen());
  player->SetActiveState(false);
  EXPECT_TRUE(isSeen());
  EXPECT_TRUE(held->IsHeld());
}

TEST_F(Pelican, KeepsWhatItHoldsWhenTheHallFallsAsleepThatItIsFrom) {
  Take("weapons/pelican");
  const auto hall = world.Create("Hall");
  const auto crate = Crate({0, 0.6f, 12});
  crate->transform->SetParent(hall->transform);
  ASSERT_TRUE(Seize(*crate)->IsHeld());
  hall->SetActive(false);
  // A child of an inactive parent is inactive too, so this can hold only if the seized crate no
  // longer hangs below the hall.
  EXPECT_TRUE(crate->gameObject->activeInHierarchy());
}

/// Left behind, a machine would fall asleep there while he still has it in his hand.
TEST_F(Pelican, TakesWhatItHoldsAlongWhenHeLeapsElsewhere) {
  Take("weapons/pelican");
  const auto held = Seize(*Crate({0, 0.6f, 12}));
  world.Run(1);
  // This leap covers about 85 m, and no step runs before the check, so the move itself has to
  // bring the crate along.
  player->MoveToPosition({60, 0.1f, -60});
  EXPECT_LT(Vector3::Distance(held->transform->Position(), Position()), 8);
  EXPECT_TRUE(held->IsHeld());
}

TEST_F(Pelican, ForgetsWhatVanishesWhileItIsHeld) {
  Take("weapons/pelican");
  LogCapture log;
  const auto crate = Crate({0, 0.6f, 12});
  Seize(*crate);
  world.Run(0.1f);
  Object::Destroy(crate->gameObject);
  world.Run(0.5f);
  const auto next = Crate({0, 0.6f, 12});
  EXPECT_TRUE(Seize(*next)->IsHeld());
  // The first line is read only if the expectation fails, as the test macro evaluates what is
  // streamed into it just then. With an empty log the index is never used.
  EXPECT_TRUE(log.Lines().empty()) << log.Lines()[0].text;
}

TEST_F(Pelican, SeizesInSlowMotion) {
  Take("weapons/pelican");
  TimeScaleUtility::SetTimeScale(0.2f);
  const auto crate = Crate({0, 0.6f, 12});
  Aim(crate->Position());
  Fire(0.5f);
  world.Run(5);
  ASSERT_TRUE(crate->GetComponent<HeldPhysicsObject>()->IsHeld());
  EXPECT_LT(Vector3::Distance(crate->Position(), Position()), 6);
  Aim({0, 6, 30});
  Fire(0.5f);
  world.Run(2);
  // The crate first lay at z 12 and was then drawn close to him, so beyond 14 it can only have
  // been thrown.
  EXPECT_GT(crate->Position().z, 14);
}

TEST_F(Pelican, PullsNobodyAfterWhatHeHoldsHimself) {
  Take("weapons/pelican");
  player->GetEquipSlot(1)->Equip(Resources::Load<WeaponItem>("weapons/spider"));
  const auto crate = Crate({0, 0.6f, 14});
  Aim(crate->Position());
  // The button stays down until the end of the test, so the hook can't vanish merely because it
  // was released.
  InputEvents::SetAction("Fire2");
  world.Run(0.25f);
  const auto hook = Object::FindObjectOfType<GrappleHook>();
  ASSERT_TRUE(hook && hook->IsAttached());
  EXPECT_TRUE(Seize(*crate)->IsHeld());
  // He lifts the crate ahead and upwards. If the hook still pulled him towards it, he would rise
  // after his own load without end.
  Aim({0, 40, 40});
  world.Run(3);
  EXPECT_FALSE(hook);
  EXPECT_LT(Position().y, 1) << "he flies";
  InputEvents::SetAction("Fire2", 0);
}

}  // namespace
}  // namespace halvorn

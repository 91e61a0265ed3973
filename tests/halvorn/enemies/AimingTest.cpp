/*
 * Checks parts that turn toward something and what a shot does to the machine that fires it. The
 * Arena fixture supplies the world and the player; a test places a component at a known spot, sets
 * its fields, runs the world and measures the angle between where it faces and where it should.
 * The last two tests fire through WeaponController::TryFire and watch the gunner's turnSpeed and
 * the recoil animations, which the shot has to change.
 */
#include "engine/animation/Animation.h"
#include "engine/animation/AnimationClip.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/aiming/PidRotationDriver.h"
#include "halvorn/enemies/aiming/PieceAligner.h"
#include "halvorn/enemies/aiming/PlayerFacingTurner.h"
#include "halvorn/enemies/aiming/ShotReactions.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// What turns a machine's parts, and how they take its shots.
class Aiming : public Arena {};

TEST_F(Aiming, TurnsToThePlayerWhileHeIsNear) {
  const auto near = world.Create<PlayerFacingTurner>({0, 0, 5});
  const auto far = world.Create<PlayerFacingTurner>({0, 0, 30});
  // With a range of 10, one stands within it and the other, at 30, beyond. The far one must keep
  // exactly the direction it was created with.
  near->range = far->range = 10;
  near->turnRate = far->turnRate = 5;
  world.Run(2);
  const Vector3 chest = player->body->GetAimTransform()->Position();
  EXPECT_LT(Vector3::Angle(near->transform->Forward(), chest - near->transform->Position()), 1)
      << "what it fires would end in the ground before his feet";
  EXPECT_EQ(far->transform->Forward(), Vector3::Forward);
}

/// Whoever runs past a countdown would else read trembling numbers.
TEST_F(Aiming, TurnsToThePlayerInEachFrame) {
  const auto board = world.Create<PlayerFacingTurner>({0, 0, 5});
  board->range = 20;
  board->turnRate = 12;
  InputEvents::SetAction("MoveX");
  // Half a second to let him get going and the board begin to follow before frames are compared.
  world.Run(0.5f);
  for (int frame = 0; frame < 30; ++frame) {
    const Vector3 before = board->transform->Forward();
    // A very short frame. If the board turned in a fixed physics step longer than this, some
    // frames would show no change of direction.
    world.Step(1 / 144.f);
    EXPECT_GT(Vector3::Angle(before, board->transform->Forward()), 0.1f);
  }
  InputEvents::SetAction("MoveX", 0);
}

TEST_F(Aiming, ABodyThatMayOnlyTurnSlowlyStopsWhereItAims) {
  const auto body = world.Create<Rigidbody>({0, 5, 20});
  body->useGravity = false;
  const auto driver = body->gameObject->AddComponent<PidRotationDriver>();
  // In radians a second. The 150 degrees asked for below are about 2.6 radians, so the turn takes
  // at least 1.3 seconds; the bound of 2.5 in the loop allows the driver a little overshoot.
  driver->maxYawSpeed = 2;
  driver->targetRotation = Quaternion::Euler(0, 150, 0);
  for (int frame = 0; frame < 240; ++frame) {
    world.Step();
    EXPECT_LT(body->AngularVelocity().Magnitude(), 2.5f);
  }
  // Reaching the angle isn't enough: it has to be at rest there after all the frames, not swinging
  // past.
  EXPECT_LT(Quaternion::Angle(body->Rotation(), *driver->targetRotation), 2);
}

TEST_F(Aiming, PiecesLookAtATargetOrAwayFromTheirMiddle) {
  const auto petals = world.Create<PieceAligner>({10, 0, 0});
  const auto petal = world.Create("Petal");
  petal->transform->SetParent(petals->transform);
  petal->transform->SetLocalPosition({2, 1, 0});
  petals->pieces = {petal->transform};
  petals->outwardMode = petals->maskAxes = true;
  // From the middle the petal lies at (2, 1, 0), which would tilt it up by about 27 degrees. The
  // mask takes the y part out and leaves (2, 0, 0), straight to the right.
  petals->axisMask = {0, 1, 0};
  world.Step();
  EXPECT_LT(Vector3::Angle(petal->transform->Forward(), Vector3::Right), 0.1f);
  petals->outwardMode = petals->maskAxes = false;
  // The petal stands at (12, 1, 0) in the world, so this target is exactly above it and, without
  // the mask, it must look straight up.
  petals->target = world.Create("Target", {12, 9, 0})->transform;
  world.Step();
  EXPECT_LT(Vector3::Angle(petal->transform->Forward(), Vector3::Up), 0.1f);
}

TEST_F(Aiming, KnowsWhereAFloorThatMovesTakesHimWhoStandsOnIt) {
  const auto cabin = world.Spawn("modules/fair/cabin", {0, 40, 0})->transform->Find("Floor");
  world.Run(0.1f);
  // Set down half a metre above the floor, then given time to land, so that the floor really
  // carries him when the tracker is asked.
  player->motor->SetPosition(cabin->Position() + Vector3(0, 0.5f, 0.5f));
  world.Run(0.5f);
  const auto tracker =
      world.Spawn("enemies/marksman/marksman", {0, 0, 30})->GetComponent<TargetTracker>();
  tracker->SetTarget(player->body);
  // The forecast is taken before the run: the velocity that the tracker sees, times the 0.4
  // seconds that follow.
  const float from = Position().x, expected = tracker->TargetVelocity().x * 0.4f;
  world.Run(0.4f);
  // Makes sure that the floor moves by more than a metre a second. With both near zero, the
  // comparison below would pass without proving anything.
  EXPECT_GT(std::abs(expected), 0.4f);
  EXPECT_NEAR(Position().x - from, expected, 0.1f);
}

TEST_F(Aiming, AGunnerHoldsStillForAMomentAfterEachShot) {
  const auto gunner =
      world.Spawn("enemies/gunner/gunner", {0, 0, 18}, Quaternion::Euler(0, 180, 0))
          ->GetComponent<EnemyGunner>();
  world.Step();
  // Read before the shot, because firing sets turnSpeed to zero at once and it must come back to
  // this value half a second later.
  const float usual = gunner->turnSpeed;
  const auto recoil = gunner->pivot->GetComponent<Animation>();
  gunner->GetComponent<WeaponController>()->TryFire();
  EXPECT_EQ(gunner->turnSpeed, 0);
  world.Run(0.1f);
  EXPECT_TRUE(recoil->isPlaying());
  world.Run(0.4f);
  EXPECT_EQ(gunner->turnSpeed, usual);
}

TEST_F(Aiming, OnlyTheMuzzleThatHasFiredRecoils) {
  const auto turret = world.Create("Turret", {0, 0, 18});
  turret->AddComponent<StunnableBody>();
  const auto weapon = turret->AddComponent<WeaponController>();
  weapon->kind = WeaponSlotKind::Weapon1;
  weapon->firePoint = turret->transform;
  weapon->heldItem = Resources::Load<WeaponItem>("enemies/gunner/shot");
  const auto gunner = turret->AddComponent<EnemyGunner>();
  // The gunner doesn't fire by itself, so the shot below is the one that is judged.
  gunner->holdFire = true;
  const auto reaction = turret->AddComponent<MuzzleShotAnimation>();
  // The same index in animations, clips and muzzles means the same barrel; the reaction needs the
  // lists in step to find the right one.
  for (int i = 0; i < 2; ++i) {
    const auto barrel = world.Create<Animation>();
    barrel->clip = Resources::Load<AnimationClip>("enemies/gunner/recoil");
    // Otherwise both barrels would already be playing and the check would tell nothing about the
    // shot.
    barrel->playAutomatically = false;
    reaction->animations.push_back(barrel);
    reaction->clips.push_back(barrel->clip);
    gunner->muzzles.push_back(barrel->transform);
  }
  world.Step();
  // Asked before firing, since a shot may move the gunner on to its next muzzle.
  const int fired = gunner->MuzzleIndex();
  weapon->TryFire();
  EXPECT_TRUE(reaction->animations[fired]->isPlaying());
  // With two barrels, 1 - fired is the other one.
  EXPECT_FALSE(reaction->animations[1 - fired]->isPlaying());
}

}  // namespace
}  // namespace halvorn

/*
 * Steps a small world through the movements of a jointed limb, a leash and a walker's leg, and
 * measures where their ends are. The first fixture lays a curve through four joints with four
 * places above them. WalkerLeg spawns the whole machine and then switches it off, so that the
 * tests give the leg its orders. An attack runs through extend, wait, swing, damage off, hold and
 * retract, and several tests reach a phase by adding up these times.
 */
#include <gtest/gtest.h>

#include <utility>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/effects/movers/Followers.h"
#include "halvorn/effects/movers/TransformPoseSet.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/walker/BreakApartEnemy.h"
#include "halvorn/enemies/great/walker/JointLeash.h"
#include "halvorn/enemies/great/walker/KeyframedLimb.h"
#include "halvorn/enemies/limbs/CubicTrajectory.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

struct JointedLimb : testing::Test {
  World world;
  Ref<CubicTrajectory> limb = world.Create<CubicTrajectory>();

  JointedLimb() {
    for (const Vector3 place :
         {Vector3(0, 0, 0), Vector3(0, 2, 1), Vector3(1, 3, 3), Vector3(1, 1, 6)}) {
      limb->nodes.push_back(world.Create("Joint", place)->transform);
      limb->targetSetB.push_back(world.Create("Place", place + Vector3::Up * 4)->transform);
    }
    limb->following = false;
    world.Step();
  }
};

TEST_F(JointedLimb, LeadsThroughItsJointsWhereverTheyAre) {
  limb->nodes[1]->SetPosition({0, 5, 0});
  world.Step();
  const auto bead = world.Create("Bead");
  // Length along the curve is counted by the spacing of targetSetB, not by where the joints are
  // now. Moving the second joint leaves the values at 0, 2.24, 4.69 and 8.29, and the bead must
  // still meet the joints there.
  float along = 0;
  for (int i = 0; i < 4; ++i) {
    if (i > 0)
      along +=
          Vector3::Distance(limb->targetSetB[i]->Position(), limb->targetSetB[i - 1]->Position());
    limb->StepOnCurve(bead->transform, along);
    EXPECT_LT(Vector3::Distance(bead->transform->Position(), limb->nodes[i]->Position()), 0.01f)
        << i;
  }
}

TEST_F(JointedLimb, SlidesToOtherPlacesInTimeOrAtOnce) {
  limb->StartFromFourPoints(1);
  world.Run(0.5f);
  // The last joint starts at height 1 and its place is at 5, so half of the one second brings it
  // to 3.
  EXPECT_NEAR(limb->nodes[3]->Position().y, 3, 0.1f);
  limb->StartFromFourPoints(0);
  world.Run(0.05f);
  EXPECT_EQ(limb->nodes[3]->Position(), limb->targetSetB[3]->Position());
}

TEST_F(JointedLimb, GlidesWhileItTrailsInSteps) {
  limb->following = limb->useTargetSetB = true;
  world.Run(0.1f);
  for (int frame = 0; frame < 20; ++frame) {
    // Measured anew before each frame of 5 ms, so a curve that moved only in coarser steps would
    // stand still in some frame and fail.
    const float height = limb->PointAt(limb->Length()).y;
    world.Step(0.005f);
    EXPECT_GT(limb->PointAt(limb->Length()).y, height + 0.01f) << frame;
  }
}

TEST(CubicTrajectory, HarmsNobodyWhenItsJointsAreMissing) {
  // None, too few and too many, against the fixture's four. The bead must land on the limb's own
  // position, then the first step must log a single error and remove the limb, which turns its Ref
  // false.
  for (const int joints : {0, 3, 9}) {
    World world;
    LogCapture log;
    const auto limb = world.Create<CubicTrajectory>({1, 2, 3});
    for (int i = 0; i < joints; ++i) limb->nodes.push_back(world.Create("Joint")->transform);
    limb->following = limb->useTargetSetA = true;
    const auto bead = world.Create("Bead")->transform;
    limb->StepOnCurve(bead, 1);  // others may run along it before it has looked at itself
    EXPECT_EQ(bead->Position(), Vector3(1, 2, 3));
    world.Step();
    EXPECT_EQ(log.Count(LogLevel::Error), 1) << joints;
    EXPECT_FALSE(limb);
  }
}

TEST(JointLeash, PullsBackOnlyWhatHangsTooFar) {
  World world;
  const auto lamp = world.Create<Rigidbody>({0, 2, 0});
  lamp->useGravity = false;
  const auto joint = world.Create<SpringJoint>();
  joint->connectedBody = lamp;
  joint->spring = 0;
  const auto leash = joint->gameObject->AddComponent<JointLeash>();
  leash->stretchTolerance = 0.5f;
  leash->pullSpeed = 10;
  world.Step();
  // With no spring and no gravity only the leash moves the lamp. The limit is 3: the first length
  // of 2 and half of it again, so the tolerance is a share of that length. From 4 the lamp has 1
  // to go, for which 0.5 s at a speed of 10 is ample.
  for (const auto& [from, to] : {std::pair(2.9f, 2.9f), std::pair(4.f, 3.f)}) {
    lamp->SetPosition({0, from, 0});
    world.Run(0.5f);
    EXPECT_NEAR(lamp->Position().y, to, 0.25f);
  }
}

/// The walker in its hall, standing still, and the player before it.
struct WalkerLeg : Arena {
  Ref<GameObject> hall = world.Spawn("great/walker/hall", {0, 28, 0});
  Ref<BreakApartEnemy> machine =
      world.Spawn("great/walker/walker")->GetComponentInChildren<BreakApartEnemy>();
  Ref<KeyframedLimb> leg = machine->legs[0];

  WalkerLeg() {
    // The machine runs for a moment before it is switched off. The second wait lets leg and player
    // come to rest, since several tests take the first Tip() as the place to come home to.
    world.Run(0.3f);
    machine->SetEnabled(false);
    player->motor->SetPosition({-6, 0.2f, -12});
    world.Run(0.5f);
  }
  Vector3 Tip() { return leg->jointChain->transforms[3]->Position(); }
};

TEST_F(WalkerLeg, StrikesWhereThePlayerWasHalfASecondAgo) {
  const Vector3 stood = Tip();
  for (const bool runs : {false, true}) {
    player->damageHandler->ResetHealth();
    player->motor->SetPosition({-6, 0.2f, -12});
    leg->StartAttack();
    world.Run(leg->extendTime + 0.05f);
    const auto mark = Object::FindObjectsOfType<GroundStrike>().back();
    const Vector3 marked = mark->transform->Position();
    EXPECT_LT(Vector3::Distance(marked, Position()), 1.5f);
    // He gets about 5.8 away, 5 across and 3 back, after the mark is set. It must not go after
    // him, so he is hit only in the round in which he stays.
    if (runs) player->motor->SetPosition({-1, 0.2f, -15});
    world.Run(leg->waitTime + leg->swingTime);
    EXPECT_LT(Vector3::Distance(mark->transform->Position(), marked), 0.05f);
    EXPECT_LT(Tip().y, 0);
    EXPECT_EQ(player->damageHandler->health < player->damageHandler->maxHealth, !runs);

    // It is stuck and harmless, and goes home.
    player->damageHandler->ResetHealth();
    // Health was filled up first, so that the blow itself does not count. He is put on the foot
    // only when damageOffTime is over.
    world.Run(leg->damageOffTime + 0.1f);
    player->motor->SetPosition(marked + Vector3::Up * 0.2f);
    world.Run(leg->holdTime + leg->retractTime);
    EXPECT_EQ(player->damageHandler->health, player->damageHandler->maxHealth);
    EXPECT_FALSE(leg->IsAttackRunning());
    EXPECT_LT(Vector3::Distance(Tip(), stood), 0.5f);
  }
}

/// It froze in the air, a third of the times that its machine went over to something else.
TEST_F(WalkerLeg, BringsDownAFootThatFallsBeforeItIsCalledBack) {
  const Vector3 stood = Tip();
  leg->StartAttack();
  // Called back at four fifths of the swing. Another 0.4 makes 1.2 swings, so a foot that finishes
  // its fall is in the ground by then.
  world.Run(leg->extendTime + leg->waitTime + leg->swingTime * 0.8f);
  EXPECT_GT(Tip().y, 2);
  machine->ResetLegs();
  world.Run(leg->swingTime * 0.4f);
  EXPECT_LT(Tip().y, 0);
  world.Run(leg->damageOffTime + leg->extendTime + 0.1f);
  EXPECT_LT(Vector3::Distance(Tip(), stood), 0.5f);
}

/// It braked before it hit, and went home round a corner at full speed, to a dead stop.
TEST_F(WalkerLeg, FallsEverFasterAndGoesHomeInACurve) {
  constexpr float kStep = 0.02f;
  leg->StartAttack();
  world.Run(leg->extendTime + leg->waitTime);
  Vector3 place = Tip(), way;  // metres, and in the last step
  float sharpest = 0;
  while (leg->IsAttackRunning()) {
    world.Step(kStep);
    const Vector3 next = Tip() - std::exchange(place, Tip());
    // Judged only once the fall is under way, at over 0.1 a step or 5 metres a second, and until
    // the foot meets the ground.
    const bool falls = way.y < -0.1f && place.y > 0 && leg->HoldsHull();
    if (falls) {
      EXPECT_LT(next.y, way.y) << place.y;
    }
    // The difference of two steps catches a change of speed as well as of direction. The limit of
    // 0.2 in a step of 0.02 s is a change of 10 metres a second.
    if (!leg->HoldsHull()) sharpest = std::max(sharpest, Vector3::Distance(next, way));
    way = next;
  }
  EXPECT_LT(sharpest, 0.2f);
}

TEST_F(WalkerLeg, SendsALightDownItsCableBeforeEachStrike) {
  // Two rounds, because the light has to start again at the near end: one left where the first
  // strike ended would fail the check against 1.
  for (int strike = 0; strike < 2; ++strike) {
    player->damageHandler->ResetHealth();
    player->motor->SetPosition({-6, 0.2f, -12});
    leg->StartAttack();
    world.Step();
    const auto light = leg->spark->GetComponent<CurveStepMover>();
    EXPECT_LT(light->stepValue, 1) << strike;
    world.Run(leg->extendTime + leg->waitTime - 0.05f);
    EXPECT_TRUE(leg->spark->activeSelf());
    EXPECT_NEAR(light->stepValue, light->trajectory->Length(), 3) << strike;
    while (leg->IsAttackRunning()) world.Step();
  }
}

TEST_F(WalkerLeg, StaysOnItsFootUntilTheHullHasGoneOn) {
  const Vector3 stood = Tip();
  // One unit is too little to make the foot step. The 100 moves of 0.1 then bring the hull to 11
  // in all, and the foot, which follows in strides, may be up to 5 off.
  machine->transform->SetPosition(machine->transform->Position() + Vector3::Right);
  world.Run(0.1f);
  EXPECT_LT(Vector3::Distance(Tip(), stood), 0.1f);
  for (int step = 0; step < 100; ++step) {
    machine->transform->SetPosition(machine->transform->Position() + Vector3::Right * 0.1f);
    world.Step();
  }
  world.Run(2);
  EXPECT_NEAR(Tip().x - stood.x, 11, 5);
  EXPECT_NEAR(Tip().y, 0, 0.5f);
}

TEST_F(WalkerLeg, StepsSmoothlyForWhoSeesItFromAcrossTheHall) {
  player->motor->SetPosition({0, 0.2f, -70});
  float widest = 0;  // metres in a frame
  for (int step = 0; step < 150; ++step) {
    machine->transform->SetPosition(machine->transform->Position() + Vector3::Right * 0.1f);
    const Vector3 before = Tip();
    world.Step();
    widest = std::max(widest, Vector3::Distance(Tip(), before));
  }
  EXPECT_LT(widest, 1.5f);
}

TEST_F(WalkerLeg, NeverLosesItsCable) {
  const auto knee = leg->jointChain->transforms[1];
  const auto cable = leg->transform->Parent()->GetComponentInChildren<LineRenderer>();
  float widest = 0, fastest = 0;  // metres
  for (int frame = 0; frame < 300; ++frame) {
    if (frame == 100) leg->StartAttack();
    const Vector3 before = knee->Position();
    world.Step(1 / 144.f);
    fastest = std::max(fastest, Vector3::Distance(knee->Position(), before));
    // Held against the place where the knee is seen, which need not be its Position() in a frame
    // between two steps.
    widest = std::max(widest, Vector3::Distance(cable->GetPosition(cable->positionCount() - 1),
                                                SmoothMotion::SeenPlace(*knee)));
  }
  // Shows that the knee was quick enough to count: behind a slow one, a trailing cable would stay
  // within 0.02 too.
  EXPECT_GT(fastest, 0.3f);
  EXPECT_LT(widest, 0.02f);
}

/// All of it, at frames that are shorter than its steps.
TEST_F(WalkerLeg, IsSeenToRiseEvenly) {
  const auto parts = leg->jointChain->GetComponentsInChildren<MeshRenderer>();
  std::vector<Vector3> places(parts.size()), steps(parts.size());
  leg->BeginRaiseAndSway();
  float worst = 0;  // metres from one frame's way to the next one's
  for (int frame = 0; frame < 144; ++frame) {
    world.Step(1 / 144.f);
    for (std::size_t i = 0; i < parts.size(); ++i) {
      const Vector3 end = parts[i]->DrawnMatrix().MultiplyPoint3x4(parts[i]->localBounds().Max());
      const Vector3 step = end - std::exchange(places[i], end);
      // The places start at zero, so the step of frame 0 is false and frame 1 is compared with it.
      // The first three frames are left out.
      if (frame > 2) worst = std::max(worst, Vector3::Distance(step, steps[i]));
      steps[i] = step;
    }
  }
  EXPECT_LT(worst, 0.1f);
}

TEST_F(WalkerLeg, RocksAboutTheSamePlaceEachTime) {
  const auto& joints = leg->swayPose->transforms;
  const Quaternion knee = joints[1]->LocalRotation(), ankle = joints[2]->LocalRotation();
  leg->BeginRaiseAndSway();
  world.Run(1.5f);
  EXPECT_GT(Quaternion::Angle(joints[1]->LocalRotation(), knee), 5);
  // No time passes before the checks, so the call itself must turn the joints back, or the next
  // sway would start from a bent leg.
  leg->EndRaiseAndSway();
  EXPECT_LT(Quaternion::Angle(joints[1]->LocalRotation(), knee), 0.1f);
  EXPECT_LT(Quaternion::Angle(joints[2]->LocalRotation(), ankle), 0.1f);
}

TEST_F(WalkerLeg, ComesBackFromWhereverItWasRaised) {
  const Vector3 stood = Tip();
  leg->BeginRaiseAndSway();
  world.Run(1);
  EXPECT_GT(Tip().y, 10);
  leg->BeginRaiseAndAim();
  leg->StartAttack();
  world.Run(0.3f);
  // Comes 0.3 s into the attack and must call it off before a mark is left on the ground.
  leg->BeginRaiseAndAim();
  world.Step();
  EXPECT_TRUE(Object::FindObjectsOfType<GroundStrike>().empty());
  world.Run(2);
  const Vector3 claw = leg->aimTransform->Forward();
  EXPECT_LT(Vector3::Angle(claw, Position() - leg->aimTransform->Position()), 2);
  leg->EndRaiseAndAim();
  world.Run(1);
  EXPECT_LT(Vector3::Distance(Tip(), stood), 0.5f);
}

}  // namespace
}  // namespace halvorn

/*
 * Tests the small helpers that move things after or beside the animation: behaviours run in order
 * by a manager, fading of poses, springs and followers, ground probes and the constraints that
 * bend a limb. The tests with a world build objects, step it by chosen frame times and read back
 * transforms, drawn matrices or the shared list of calls. Several depend on physics running in
 * fixed steps of 0.02 s while frames have lengths of their own. The constraints and the circle
 * solver need no world and are solved directly.
 */
#include <gtest/gtest.h>

#include <stdexcept>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/animation/bodies/PoseBlend.h"
#include "halvorn/animation/curves/CurveChain.h"
#include "halvorn/animation/kit/GroundProbe.h"
#include "halvorn/animation/kit/PointConstraint.h"
#include "halvorn/animation/kit/Pushes.h"
#include "halvorn/animation/kit/SpringFollowers.h"
#include "halvorn/animation/kit/SurfaceProbe.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {
namespace {

// Shared by all dancers, so the fixture empties it before each test, or the calls of an earlier
// one would count.
std::vector<int> calls;

/// Writes down its order whenever it runs.
class Dancer : public MotionKitBehaviour {
 public:
  bool stumbles = false;
  float turn = 0;  ///< degrees about y

  void KitUpdate(float) override {
    // It is noted before the throw, so a dancer that stumbles still shows that it had its turn.
    calls.push_back(order);
    transform->Rotate({0, turn, 0});
    if (stumbles) throw std::runtime_error("It stumbles");
  }

 private:
  TYPE(Dancer, MotionKitBehaviour)
};
DESCRIBE(Dancer)

class MotionKitTest : public testing::Test {
 protected:
  MotionKitTest() { calls.clear(); }

  Ref<Dancer> Add(int order) {
    const auto dancer = world.Create<Dancer>();
    dancer->order = order;
    return dancer;
  }

  World world;
};

TEST_F(MotionKitTest, RunsAllOnceInOrderWhateverOneOfThemDoes) {
  // They are added out of order on purpose: the order must come from their numbers and not from
  // their creation.
  Add(100);
  Add(-100500)->stumbles = true;
  Add(1);
  const auto fixed = Add(5);
  fixed->runsInUpdate = false;
  fixed->runsInFixedUpdate = true;
  LogCapture log;
  // A millisecond is shorter than a fixed step, so the dancer that runs in fixed steps must be
  // absent here, while the one that throws must not keep the later two from running.
  world.Step(0.001f);
  EXPECT_EQ(calls, (std::vector{-100500, 1, 100}));
  EXPECT_TRUE(log.Contains("It stumbles"));

  calls.clear();
  fixed->runsInFixedUpdate = true;
  world.Step(0.06f);  // three fixed steps
  // The fixed steps come before the update of the same frame, so all three fives stand ahead of
  // the lowest order.
  EXPECT_EQ(calls, (std::vector{5, 5, 5, -100500, 1, 100}));
}

TEST_F(MotionKitTest, MissesNobodyWhoDied) {
  const auto sleeper = Add(1);
  sleeper->SetEnabled(false);
  MotionKitManager::Add(*sleeper);
  world.Step();
  EXPECT_EQ(calls.size(), 1u) << "it was added by hand";
  Object::Destroy(sleeper->gameObject);
  // The list is cleared after this step and not before it, so that just the frames after the
  // removal count.
  world.Step();
  calls.clear();
  world.Step();
  EXPECT_TRUE(calls.empty());
}

TEST_F(MotionKitTest, FadesToTheAnimation) {
  for (const float weight : {0.f, 0.5f, 1.f}) {
    const auto root = world.Create("Root");
    const auto bone = world.Create("Bone");
    bone->transform->SetParent(root->transform);
    root->AddComponent<PoseBlend>()->weight = weight;
    bone->AddComponent<Dancer>()->turn = 60;
    world.Step();
    // The dancer turns by 60 from whatever pose it finds. If the blend did not put the animated
    // pose back before each frame, the second step would bring 120 at full weight instead of 60,
    // and half weight would not stay at 30.
    world.Step();  // nothing piles up
    EXPECT_NEAR(bone->transform->LocalEulerAngles().y, 60 * weight, 0.1f);
  }
}

TEST_F(MotionKitTest, FadingLeavesBodiesToPhysics) {
  const auto root = world.Create("Root");
  root->AddComponent<PoseBlend>();
  const auto stone = world.Create<Rigidbody>();
  stone->transform->SetParent(root->transform);
  world.Run(1);
  // Free fall for a second is 0.5 * 9.81 = 4.9 metres. A blend that put the stone's pose back each
  // frame would hold it up.
  EXPECT_NEAR(stone->transform->Position().y, -4.9f, 0.3f);
}

TEST_F(MotionKitTest, HangsOnSprings) {
  const auto ceiling = world.Create("Ceiling");
  const auto lamp = world.Create("Lamp", {0, -1, 0});
  lamp->transform->SetParent(ceiling->transform);
  lamp->AddComponent<SpringTargetFollower>();
  // The follower needs a step in the old place, so that it knows where the lamp hangs before the
  // ceiling moves.
  world.Step();
  ceiling->transform->SetPosition({1, 0, 0});
  // As a child the lamp has gone along with the ceiling, to x = 1. It is put back so that the
  // spring has to bring it there.
  lamp->transform->SetPosition({0, -1, 0});
  world.Step();
  EXPECT_LT(lamp->transform->Position().x, 0.5f);
  world.Run(3);
  EXPECT_NEAR(lamp->transform->Position().x, 1, 0.01f);

  // It hangs there again after a sleep in the middle of a swing.
  lamp->GetComponent<SpringTargetFollower>()->velocity = {0, 0, 9};
  world.Run(0.2f);
  // Makes sure that it is well off its place when it is switched off. If waking took that place
  // for its rest, the last check would find it away from 0.
  EXPECT_GT(lamp->transform->Position().z, 0.2f);
  ceiling->SetActive(false);
  ceiling->SetActive(true);
  world.Run(3);
  EXPECT_NEAR(lamp->transform->Position().z, 0, 0.01f);
}

/// Whether it moves by itself or by its body, however many frames there are, and in slow motion.
TEST_F(MotionKitTest, SwingsAndIsPushedAsFarOnAnyMachine) {
  const auto hook = world.Create("Hook", {3, 0, 0});
  for (const bool isKinematic : {false, true})
    for (const auto& [frames, pace] : {std::pair(30.f, 1.f), {240, 1}, {60, 0.25f}}) {
      TimeScaleUtility::SetTimeScale(pace);
      const auto lamp = world.Create("Lamp");
      const auto body = lamp->AddComponent<Rigidbody>();
      body->useGravity = false;
      body->SetKinematic(isKinematic);
      const auto follower = lamp->AddComponent<SpringTargetFollower>();
      follower->target = hook->transform;
      follower->positionGains.positionGain = 4;
      follower->positionGains.speedGain = 3;
      lamp->AddComponent<FollowerPush>()->force = {0, 0, 0.05f};
      float farthest = 0;
      // Time is counted in slowed seconds while Step takes real ones. At 60 frames and a pace of
      // 0.25 that makes 960 steps for the same 4 seconds that take 120 steps at 30 frames, so the
      // cases can be compared.
      for (float time = 0; time < 4; time += pace / frames) {
        world.Step(1 / frames);
        farthest = std::max(farthest, lamp->transform->Position().x);
      }
      // The hook is at 3, so the lamp must swing 0.65 past it in every case. A spring worked out
      // once per frame with the frame's length would swing differently at 30 and at 240.
      EXPECT_NEAR(farthest, 3.65f, 0.02f) << frames << " " << pace;
      // The hook lies at z = 0, so this distance comes from the push alone.
      EXPECT_NEAR(lamp->transform->Position().z, 0.2f, 0.02f) << frames << " " << pace;
    }
}

TEST_F(MotionKitTest, LagsBehindWhatMovesInFramesWithoutTrembling) {
  const auto arm = world.Create("Arm");
  const auto flag = world.Create("Flag");
  flag->transform->SetParent(arm->transform);
  flag->AddComponent<LocalPositionSpring>();
  float lag = 0;
  for (int frame = 0; frame < 150; ++frame) {
    arm->transform->SetPosition({static_cast<float>(frame) / 12, 0, 0});
    world.Step();
    // Keeps the lag of the frame before in hand. Once the spring has settled, after frame 120, the
    // two may differ by a millimetre at most.
    const float before = std::exchange(lag, flag->transform->LocalPosition().x);
    if (frame > 120) {
      EXPECT_NEAR(lag, before, 0.001f);
    }
  }
  EXPECT_NEAR(lag, -0.9f, 0.1f);  // 5 metres a second, a gain of 5
  // From about 12.4 to -20 in a single frame is a jump and not a movement, so the flag must keep
  // its lag and not trail 32 metres behind.
  arm->transform->SetPosition({-20, 0, 0});
  world.Step();
  EXPECT_NEAR(flag->transform->LocalPosition().x, lag, 0.2f) << "put elsewhere, it comes along";
}

/// Whatever hangs elsewhere and goes with a machine: a lantern, a cable, the mark of its ray.
TEST_F(MotionKitTest, GoesWithABodyWhereThatIsSeen) {
  const auto machine = world.Create("Machine");
  const auto body = machine->AddComponent<Rigidbody>();
  body->useGravity = false;
  machine->AddComponent<SmoothMotion>();
  const auto lantern = world.Create<MeshRenderer>(), mark = world.Create<MeshRenderer>();
  const auto carries = machine->AddComponent<OffsetFollower>();
  carries->follower = lantern->transform;
  carries->positionOffset = {0, 2, 0};
  const auto cable = world.Create<CurveChain>();
  cable->target = machine->transform;
  // Its near side is at x = 4.5, and it is 100 long so that the probe still meets it as the
  // machine drives along z.
  const auto wall = world.Create<BoxCollider>({5, 0, 0});
  wall->SetSize({1, 4, 100});
  wall->gameObject->layer = Layer::Solid;
  machine->AddComponent<SurfaceProbe>()->marker = mark->transform;
  body->SetVelocity({0, 0, 5});
  world.Run(0.5f);
  // Frames of 1/60 s and physics steps of 0.02 s fall together again after 0.1 s, so six frames
  // cover each position a frame can have between two steps.
  for (int frame = 0; frame < 6; ++frame) {
    world.Step();
    // The body moves in physics steps but is drawn in between them. What goes with it must match
    // the drawn place, or it would seem to shake against the machine.
    const float seen = SmoothMotion::SeenPlace(*machine->transform).z;
    EXPECT_NEAR(lantern->DrawnMatrix().MultiplyPoint3x4({}).z, seen, 0.001f);
    EXPECT_NEAR(cable->points.back().z, seen, 0.001f);
    EXPECT_NEAR(mark->DrawnMatrix().MultiplyPoint3x4({}).z, seen, 0.001f);
  }
}

TEST_F(MotionKitTest, FindsTheGroundThatIsNearestInHeight) {
  for (const float height : {0.4f, -1.f}) {
    // The box is 0.1 thick, so its top lies exactly at the given height.
    const auto floor = world.Create("Floor", {0, height - 0.05f, 0});
    floor->layer = Layer::Solid;
    floor->AddComponent<BoxCollider>()->SetSize({4, 0.1f, 4});
  }
  MultiHitGroundProbe nearest;
  // The floor 0.4 above the point is nearer than the one a metre below it.
  EXPECT_NEAR(nearest.Probe({}, Vector3::Up).y, 0.4f, 0.01f);
  nearest.abovePenalty = 3;
  // With the penalty, the floor above the point loses to the lower one.
  EXPECT_NEAR(nearest.Probe({}, Vector3::Up).y, -1, 0.01f);
  // The floors reach 2 metres from the middle, so at x = 9 there is nothing. The answer is then a
  // place far down, and hasHit tells a caller not to use it.
  EXPECT_LT(nearest.Probe({9, 0, 0}, Vector3::Up).y, -1000);
  EXPECT_FALSE(nearest.hasHit);

  RaycastGroundProbe first;
  // The single ray passes over the floor above the point and finds the lower one.
  EXPECT_NEAR(first.Probe({}, Vector3::Up).y, -1, 0.01f);
  // Where it meets nothing it gives back the point it was asked about, unlike the probe above.
  EXPECT_EQ(first.Probe({9, 2, 0}, Vector3::Up), Vector3(9, 2, 0));
}

TEST(PointConstraint, BendsALimb) {
  struct Case {
    float first, second, distance, along, across;
    bool unreachable;
  };
  // Three sides of 1 put the knee at 0.5 along and sqrt(3) / 2 = 0.866 across. Out of reach, the
  // knee lies on the line, shared by the lengths: 2.5 * 1 / 2 = 1.25 and 0.2 * 1 / 1.4 = 0.143. A
  // distance of exactly 2 is straight but still counts as reached, and a distance of 0 must not
  // divide by zero.
  for (const Case& it : {Case{1, 1, 1, 0.5f, 0.866f, false}, Case{1, 1, 2.5f, 1.25f, 0, true},
                         Case{1, 1, 2, 1, 0, false}, Case{1, 0.4f, 0.2f, 0.143f, 0, true},
                         Case{1, 1, 0, 0, 0, true}}) {
    TwoBoneConstraint knee;
    knee.firstLength = it.first;
    knee.secondLength = it.second;
    knee.origin = MakePoint();
    knee.target = MakePoint({it.distance, 0, 0});
    // The pole is the axis about which the knee bends, not the way it points: with the limb along
    // x and the pole along z, the knee goes to y.
    knee.pole = MakePoint(Vector3::Forward);
    knee.SolveFull();
    EXPECT_NEAR(knee.result->value.x, it.along, 0.01f) << it.distance;
    EXPECT_NEAR(knee.result->value.y, it.across, 0.01f) << it.distance;
    EXPECT_EQ(knee.unreachable, it.unreachable) << it.distance;
  }
}

TEST(PointConstraint, KeepsTheJointSteadyWhereTheLimbLiesAlongItsAxis) {
  BendDirectionConstraint hinge;
  hinge.origin = MakePoint();
  hinge.target = MakePoint(Vector3::Right);
  hinge.SolveFull();
  const Vector3 before = hinge.result->value;
  EXPECT_NEAR(before.z, 1, 0.01f);
  hinge.target->value = Vector3::Up;  // straight along it
  hinge.SolveFull();
  // A limb that lies along the axis gives no direction across it, so the last good one has to be
  // kept, unchanged to the bit.
  EXPECT_EQ(hinge.result->value, before);
  // The target is still on the axis, so the new direction can come from the frame alone: a quarter
  // turn about y takes z to x. The remembered direction therefore has to belong to the frame and
  // not to the world.
  hinge.SetFrame({}, Quaternion::Euler({0, 90, 0}));  // the body turns, and the joint with it
  hinge.SolveFull();
  EXPECT_NEAR(hinge.result->value.x, 1, 0.01f);
}

TEST(CircleIntersection, FindsBothPoints) {
  // Two circles of 5 with 8 between them meet half way, at x = 4, and at a height of sqrt(25 - 16)
  // = 3 on either side.
  ASSERT_TRUE(CircleIntersection::Solve(0, 0, 5, 8, 0, 5));
  EXPECT_NEAR(CircleIntersection::solution1X, 4, 1e-5f);
  EXPECT_NEAR(CircleIntersection::solution1Y, 3, 1e-5f);
  EXPECT_NEAR(CircleIntersection::solution2Y, -3, 1e-5f);
  // No triangle has sides of 1, 3 and 1, nor of 1, 0.5 and 2, so neither pair meets. The results
  // are static and keep their old values then, so a caller must look at the returned bool before
  // reading them.
  EXPECT_FALSE(CircleIntersection::SolveOnAxis(1, 3, 1));
  EXPECT_FALSE(CircleIntersection::SolveOnAxis(1, 0.5f, 2));
  EXPECT_NEAR(CircleIntersection::solution1X, 4, 1e-5f);  // still the last that met
}

}  // namespace
}  // namespace halvorn

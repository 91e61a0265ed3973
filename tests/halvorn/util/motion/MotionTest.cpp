/*
 * Drives the motion helpers step by step and compares them with numbers found by hand: springs,
 * PID controllers, noise, value histories, a triangle builder and a log that swallows repeats.
 * Nothing moves by itself here, as the tests call FixedUpdate or Update and set Time::time and
 * Time::timeScale themselves. Several spring tests switch off the pull and the damping, which
 * leaves the velocity as the plain sum of the forces let in.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "halvorn/util/motion/MotionDebugLog.h"
#include "halvorn/util/motion/MotionHistory.h"
#include "halvorn/util/motion/Noise.h"
#include "halvorn/util/motion/PidController.h"
#include "halvorn/util/motion/TransformSpring.h"
#include "halvorn/util/motion/TriangleListBuilder.h"

namespace halvorn {
namespace {

// The members depend on their order: the arm is created in the world, and the spring takes the
// arm, whose place (1, 2, 3) becomes its rest.
class Spring : public testing::Test {
 protected:
  World world;
  Ref<Transform> arm = world.Create("arm", {1, 2, 3})->transform;
  TransformSpring spring{arm, SpringTarget::LocalPosition};

  void Step(int steps) {
    for (int i = 0; i < steps; ++i) spring.FixedUpdate();
  }
};

TEST_F(Spring, SwingsBackToRestAfterAKick) {
  spring.minVelocity = 1e-5f;
  spring.AddForce({0, 1, 0});
  // A force moves the state at once, before any step has run.
  EXPECT_EQ(spring.state, Vector3(1, 3, 3));
  // This starts at the rest height. The kick lifts the arm by 1, so staying above 1.2 means that
  // it swings through by less than 0.8.
  float lowest = 2;
  for (int i = 0; i < 100; ++i) {
    Step(1);
    lowest = Mathf::Min(lowest, arm->LocalPosition().y);
  }
  EXPECT_EQ(arm->LocalPosition(), Vector3(1, 2, 3));
  EXPECT_EQ(spring.velocity, Vector3::Zero);
  EXPECT_GT(lowest, 1.2f) << "it may swing through, but not as far as it was kicked";
}

TEST_F(Spring, SpreadsSoftForcesOverSteps) {
  // With no pull towards rest and nothing lost to damping, a velocity once gained stays, and its
  // value tells how much of a force has arrived.
  spring.stiffness = Vector3::Zero;
  spring.damping = Vector3::One;
  const struct {
    float frames;
    int steps;     // after which all of it has come in
    float pushed;  // of a force of 12
  } cases[] = {{0.3f, 0, 12}, {2.5f, 1, 9.6f}, {4, 3, 12}, {500, 119, 12}};
  for (const auto& [frames, steps, pushed] : cases) {
    // Nothing slows the spring here, so the velocity of the case before would be added to this
    // one.
    spring.Stop(true);
    spring.AddSoftForce({12, 0, 0}, frames);
    if (steps > 0) {
      Step(steps - 1);
      // One step earlier a share must still be missing. The smallest share is 0.1, so a margin of
      // 0.05 tells the two apart.
      EXPECT_LT(spring.velocity.x, pushed - 0.05f) << frames;
      Step(1);
    }
    EXPECT_NEAR(spring.velocity.x, pushed, 1e-3f) << frames;
    // One step more must bring nothing new.
    Step(1);
    EXPECT_NEAR(spring.velocity.x, pushed, 1e-3f) << frames;
  }
}

TEST_F(Spring, ForcesThatCancelDontHoldUpLaterOnes) {
  spring.stiffness = Vector3::Zero;
  spring.damping = Vector3::One;
  // The shares are 1 and -1 for the first three slots and cancel to zero, then -1 is left for
  // three more. Taking an empty slot for the end of the queue would lose these and leave 0 instead
  // of -3.
  spring.AddSoftForce({3, 0, 0}, 3);
  spring.AddSoftForce({-6, 0, 0}, 6);
  Step(5);
  EXPECT_NEAR(spring.velocity.x, -3, 1e-4f);
}

TEST_F(Spring, KicksHarderInSlowMotionAndNotAtAllWhileMuted) {
  // A force is divided by the time scale, so 1 counts as 2 at half speed. At scale 0 there is
  // nothing to divide by and it counts as it is, which makes 3.
  Time::timeScale = 0.5f;
  spring.AddForce({1, 0, 0});
  EXPECT_EQ(spring.velocity, Vector3(2, 0, 0));
  Time::timeScale = 0;
  spring.AddForce({1, 0, 0});
  EXPECT_EQ(spring.velocity, Vector3(3, 0, 0));

  Time::timeScale = 1;
  spring.Stop();
  spring.Reset();
  // For 2 seconds from here forces are held back, at first wholly and then less and less. After 1
  // second half of a force gets through, hence 0.5 below.
  spring.SetTimer(2);
  spring.AddForce({1, 0, 0});
  EXPECT_EQ(spring.velocity, Vector3::Zero);
  Time::time += 1;
  Step(1);
  spring.AddForce({1, 0, 0});
  EXPECT_EQ(spring.velocity, Vector3(0.5f, 0, 0));
}

TEST_F(Spring, StaysNearItsRestUnderQuickKicks) {
  constexpr float kKick = 0.01f;
  for (const float stiffness : {0.35f, 0.7f, 0.95f})
    for (const int pause : {1, 2, 3, 4, 5, 7}) {
      spring.stiffness = Vector3::One * stiffness;
      spring.Reset();
      float farthest = 0;
      for (int step = 0; step < 600; ++step) {
        // Of three kicks the second goes the other way, so each round leaves a net push that the
        // spring has to absorb. With a pause of 2 the kicks fall on steps 0, 2 and 4 as +, - and
        // +.
        const float way = step / pause % 3 == 1 ? -1 : 1;
        // Two kicks land in the same step, as if two weapons fired together.
        for (int weapon = 0; weapon < 2 && step % pause == 0; ++weapon)
          spring.AddForce({way * kKick, 0, 0});
        Step(1);
        farthest = Mathf::Max(farthest, Mathf::Abs(spring.state.x - spring.restState.x));
      }
      EXPECT_LT(farthest, 15 * kKick) << stiffness << ", a kick in " << pause << " steps";
    }
}

TEST_F(Spring, MovesWhatItIsTiedTo) {
  arm->SetParent(world.Create("robot", {10, 0, 0})->transform);
  // The yaw of 90 degrees tells the spaces apart: the same kick along z moves the arm along world
  // z for PositionAdditive, but along world x for PositionAdditiveSelf. The robot at x = 10 turns
  // world (1, 2, 3) into local (-9, 2, 3), to which the additive local case adds 1 in z.
  const Vector3 start(0, 90, 0), kick(0, 0, 1);
  const struct {
    SpringTarget target;
    Vector3 (*value)(const Transform&);
    Vector3 expected;
  } cases[] = {
      {SpringTarget::LocalPosition,
       [](const Transform& t) { return t.LocalPosition(); },
       {0, 0, 1}},
      {SpringTarget::LocalPositionAdditive,
       [](const Transform& t) { return t.LocalPosition(); },
       {-9, 2, 4}},
      {SpringTarget::PositionAdditive, [](const Transform& t) { return t.Position(); }, {1, 2, 4}},
      {SpringTarget::PositionAdditiveSelf,
       [](const Transform& t) { return t.Position(); },
       {2, 2, 3}},
      {SpringTarget::LocalEulerAngles,
       [](const Transform& t) { return t.LocalEulerAngles(); },
       {0, 0, 1}},
      {SpringTarget::EulerAnglesAdditive,
       [](const Transform& t) { return t.EulerAngles(); },
       {0, 90, 1}},
      {SpringTarget::LocalScaleAdditive,
       [](const Transform& t) { return t.LocalScale(); },
       {1, 1, 2}},
  };
  for (const auto& [target, value, expected] : cases) {
    // Each driver leaves the arm changed, so all three values are set anew before the next.
    arm->SetPosition({1, 2, 3});
    arm->SetEulerAngles(start);
    arm->SetLocalScale(Vector3::One);
    TransformSpring driver(arm, target);
    // State and rest are equal, so the spring has no reason to move and the step shows only how
    // the value is written to the transform.
    driver.state = driver.restState = kick;
    driver.FixedUpdate();
    EXPECT_LT(Vector3::Distance(value(*arm), expected), 1e-3f) << static_cast<int>(target);
  }
}

TEST(Pid, KeepsItsLimits) {
  // The output is cut off at 1000, while a small negative one passes unchanged.
  EXPECT_EQ(ScalarPidController(1, 0, 0).Update(2000, 0, 0.02f), 1000);
  EXPECT_EQ(ScalarPidController(1, 0, 0).Update(-5, 0, 0.02f), -5);
  EXPECT_EQ(ScalarPidController(1, 0, 1).Update(3, 1, 0), 3) << "no time, no slope";

  ScalarPidController summing(0, 1, 0);
  EXPECT_EQ(summing.Update(900, 0, 1), 900);
  // The stored sum is bounded by the output limit divided by the gain: 1000 / 10 = 100. Raising
  // the gain has to cut the 900 down at once, or the next output would leap.
  summing.SetKi(10);
  EXPECT_EQ(summing.Integral(), 100);
  // Infinity times a step of 0 is not a number, and once added it would stay in the sum for good.
  summing.Update(Mathf::kInfinity, 0, 0);
  EXPECT_EQ(summing.Integral(), 100) << "one error that is no number spoils nothing";
  EXPECT_THROW(summing.SetKp(-0.0001f), std::out_of_range);
  EXPECT_THROW(QuaternionPidController(0, 0, -1), std::out_of_range);
}

TEST(Pid, TurnsABodyToItsTargetAndLeavesItThere) {
  QuaternionPidController pid(8, 0, 0.05f);
  const float step = 0.02f;
  const Quaternion target = Quaternion::Euler(20, 120, -10);
  Quaternion now = Quaternion::Euler(0, -40, 60);
  Vector3 spin;  // radians per second
  float closest = 180, farthestAfter = 0;
  for (int i = 0; i < 500; ++i) {
    spin += pid.ComputeRequiredAngularAcceleration(now, target, spin, step) * step;
    // The new turn is multiplied from the left because the spin is given in world axes.
    now = Quaternion::AngleAxis(spin.Magnitude() * step * Mathf::kRad2Deg, spin) * now;
    const float angle = Quaternion::Angle(now, target);
    if (angle < closest) {
      closest = angle;
      // Starting over at each new closest approach leaves here the widest swing that came after
      // it.
      farthestAfter = 0;
    }
    farthestAfter = Mathf::Max(farthestAfter, angle);
  }
  EXPECT_LT(Quaternion::Angle(now, target), 0.1f);
  EXPECT_LT(spin.Magnitude(), 0.01f);
  EXPECT_LT(farthestAfter, 10) << "it swings back too far";

  const Vector3 rest = QuaternionPidController(8, 0, 0.05f)
                           .ComputeRequiredAngularAcceleration(target, target, {}, step);
  EXPECT_LT(rest.Magnitude(), 1e-4f);
}

TEST(Noise, IsSmoothAndZeroAtWholeNumbers) {
  const PerlinNoise noise(5), other(6);
  // Gradient noise weighs each corner by the distance to it, which makes it zero on the grid.
  // Negative numbers and the step from 255 to 256 try the wrapping of the grid, which repeats
  // after 256.
  for (float x : {-300.0f, -1.0f, 0.0f, 7.0f, 255.0f, 256.0f}) {
    EXPECT_EQ(noise.Noise1(x), 0);
    EXPECT_EQ(noise.Noise2(x, x + 1), 0);
    EXPECT_EQ(noise.Noise3(x, x + 1, 3), 0);
  }
  float largest = 0, different = 0;
  for (float x = -5; x < 30; x += 0.07f) {
    const float here = noise.Noise3(x, 0.3f * x, 1.7f * x);
    EXPECT_NEAR(here, noise.Noise3(x + 0.001f, 0.3f * x, 1.7f * x), 0.01f);
    EXPECT_NEAR(noise.Noise2(x, 0.5f), noise.Noise2(x + 256, 0.5f - 256), 1e-3f);
    largest = Mathf::Max(largest, Mathf::Abs(here));
    different = Mathf::Max(different, Mathf::Abs(noise.Noise1(x) - other.Noise1(x)));
  }
  // Without a lower bound, noise that is zero everywhere would pass the checks above.
  EXPECT_GT(largest, 0.2f);
  EXPECT_LT(largest, 1.1f);
  EXPECT_GT(different, 0.1f);
}

TEST(Noise, AFractionOfAnOctaveCountsInPart) {
  // All of them share one noise, as the results can be compared only if the octaves below are the
  // same.
  const auto noise = std::make_shared<const PerlinNoise>(1);
  const float three = FractalNoise(1, 2, 3, noise).Fbm(0.3f, 0.4f);
  const float half = FractalNoise(1, 2, 3.5f, noise).Fbm(0.3f, 0.4f);
  const float four = FractalNoise(1, 2, 4, noise).Fbm(0.3f, 0.4f);
  EXPECT_NEAR(half, (three + four) / 2, 1e-5f);
  EXPECT_NEAR(FractalNoise(1, 2, 1, noise).HybridMultifractal(0.3f, 0.4f, 0.5f),
              (noise->Noise2(0.3f, 0.4f) + 0.5f) / 2, 1e-5f);
}

TEST(Noise, ShakesOnlyWithTime) {
  World world;
  Time::time = 5;
  EXPECT_EQ(NoiseShake::GetOffsetDelta(0), Vector3::Zero);
  // Time stands still until it is set, so asking twice gives the same offset, and the delta at 6
  // is the offset there less this one.
  const Vector3 before = NoiseShake::GetOffset(10);
  EXPECT_EQ(NoiseShake::GetOffset(10), before);
  Time::time = 6;
  EXPECT_NE(NoiseShake::GetOffset(10), before);
  EXPECT_EQ(NoiseShake::GetOffsetDelta(10), NoiseShake::GetOffset(10) - before);
}

TEST(MotionHistory, KeepsOnlyTheLastOnes) {
  RollingAverage average(3);
  EXPECT_EQ(average.Average(), 0);
  for (int value : {1, 2, 3, 4}) average.Add(value);
  // The 1 has dropped out: (2 + 3 + 4) / 3 = 3.
  EXPECT_EQ(average.Average(), 3);
  average.Reset(2);
  average.Add(5);
  // Only values really added are counted. Dividing by the new size of 2 would give 2.5.
  EXPECT_EQ(average.Average(), 5);

  World world;
  SlotList history(2);
  history.SetCurrentValue("lift", 1);
  Time::time = 7;
  // This opens a new record and stamps it with the time. The one before got no stamp, as it was
  // filled before any advance.
  history.Advance();
  EXPECT_EQ(history.Current(), (SlotList::Record{{MotionChannels::kTime, 7}}));
  EXPECT_EQ(history.Get(1), (SlotList::Record{{"lift", 1}}));
}

TEST(TriangleListBuilder, AddsBacks) {
  TriangleListBuilder builder;
  builder.AddTriangle({}, {}, {}, {});
  builder.AddTriangle({}, {}, {}, {});
  // The backs use the corners already there, in the order 0, 2, 1. So the next triangle starts at
  // 6, the number of corners, and not at 12, the number of indices.
  builder.AppendReversed();
  builder.AddTriangle({}, {}, {}, {});
  EXPECT_EQ(builder.Triangles(),
            (std::vector<std::uint32_t>{0, 1, 2, 3, 4, 5, 0, 2, 1, 3, 5, 4, 6, 7, 8}));
}

TEST(MotionDebugLog, SaysTheSameThingOnce) {
  World world;
  const auto hand = world.Create("hand");
  hand->transform->SetParent(world.Create("arm")->transform);
  LogCapture log;
  MotionDebugLog::Log(*hand->transform, "stretched");
  EXPECT_TRUE(log.Lines().empty()) << "while it is off";
  MotionDebugLog::enabled = true;
  for (int i = 0; i < 4; ++i) MotionDebugLog::Log(*hand->transform, "stretched");
  EXPECT_EQ(log.Lines().size(), 2u) << "the line and one notice";
  EXPECT_TRUE(log.Contains("/hand/arm"));
  MotionDebugLog::Log("a solver", "lost");
  // Only the message just before counts as a repeat. The solver's line came between, so this one
  // is written again.
  MotionDebugLog::Log(*hand->transform, "stretched");
  EXPECT_EQ(log.Lines().size(), 4u);
}

}  // namespace
}  // namespace halvorn

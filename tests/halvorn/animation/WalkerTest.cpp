/*
 * Lets physical walkers loose on floors, slopes, stairs and lifts and checks their feet, balance
 * and falls. The fixture lays a floor, spawns a walker and keeps handles to its parts, while Walk
 * drives it towards a target that moves ahead of it and measures how much the planted feet slip.
 * Spawning again replaces those handles, so tests with several walkers destroy the old one before
 * adding the next. The tests of falling go through limp and back to standing, and look at how the
 * legs are drawn on the way.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <utility>

#include "engine/World.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Log.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/animation/bodies/PoseKeeper.h"
#include "halvorn/animation/limbs/LimbRigs.h"
#include "halvorn/animation/walkers/SolverComponent.h"
#include "halvorn/animation/walkers/WalkerBodyComponent.h"
#include "halvorn/bodies/WalkerFall.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {
namespace {

class WalkerTest : public testing::Test {
 protected:
  // The box is 1 thick and centred at -0.5, so the ground lies at a height of 0.
  WalkerTest() { AddBox({0, -0.5f, 0}, {400, 1, 400}); }

  Ref<GameObject> AddBox(Vector3 at, Vector3 size, Vector3 turn = {}) {
    const auto box = world.Create("Box", at);
    // Walk looks for the ground with kSolidLayers, so a box on another layer would not count as
    // ground there.
    box->layer = Layer::Solid;
    box->transform->SetEulerAngles(turn);
    box->AddComponent<BoxCollider>()->SetSize(size);
    return box;
  }

  void AddWalker(float ground = 0, const char* prefab = "motion/biped") {
    // 1.35 is the height at which the biped's body stands above its ground.
    object = world.Spawn(prefab, {0, ground + 1.35f, 0});
    body = object->GetComponent<Rigidbody>();
    walker = object->GetComponent<WalkerBodyComponent>();
    fall = object->GetComponent<WalkerFall>();
    rigs = object->GetComponentsInChildren<SegmentRig>();
  }

  static Vector3 Foot(const SegmentRig& rig) { return rig.Bones().back().ShownEnd(); }

  /// The farthest that a standing foot moves over its ground in a frame, or hangs above it.
  float Walk(float speed, float seconds, float frame, Ref<GameObject> ground = {}) {
    float worst = 0;
    std::vector<Vector3> before(rigs.size());
    // No foot has stood yet, so the first frame is not compared with the empty places in before.
    std::vector<bool> stood(rigs.size());
    walker->walkSpeed = speed;
    for (float time = 0; time < seconds; time += frame) {
      // The target is moved on in each frame, so the walker does not arrive and slow down. At a
      // speed of 0 it is the walker's own place.
      walker->walkerTargetPosition = object->transform->Position() + Vector3::Forward * speed;
      world.Step(frame);
      for (std::size_t i = 0; i < rigs.size(); ++i) {
        const Vector3 foot = Foot(*rigs[i]);
        // Measured from the ground's own frame, a foot that rides along on a moving platform
        // counts as still.
        const Vector3 place = ground ? ground->transform->InverseTransformPoint(foot) : foot;
        // Rig and leg are matched by index, so both lists have to stay in the same order. A test
        // that removes a leg must remove its rig too.
        const bool stands = walker->walker.legs[i]->planted;
        const auto hit =
            Physics::Raycast(foot + Vector3::Up * 0.2f, Vector3::Down, 2, kSolidLayers);
        if (stands) worst = std::max(worst, Vector3::Distance(foot, hit.point));
        // Counts just between two frames in which the foot stood, so the swing and the moment of
        // landing are left out.
        if (stands && stood[i]) worst = std::max(worst, Vector3::Distance(place, before[i]));
        before[i] = place;
        stood[i] = stands;
      }
    }
    return worst;
  }

  void Push(Vector3 push) {
    // A push above the centre of mass tips the body as well as shoving it. As a change of velocity
    // it does not depend on the mass.
    body->AddForceAtPosition(push, body->WorldCenterOfMass() + Vector3::Up * 0.15f,
                             ForceMode::VelocityChange);
  }
  float Tilt() const { return Vector3::Angle(object->transform->Up(), Vector3::Up); }

  World world;
  Ref<GameObject> object;
  Ref<Rigidbody> body;
  std::vector<Ref<SegmentRig>> rigs;
  Ref<WalkerBodyComponent> walker;
  Ref<WalkerFall> fall;
};

TEST_F(WalkerTest, SetsItsFeetFirmlyOnSlopesAndStairs) {
  // The ramp rises out of the floor near z = 13 and ends near z = 21.8 at a height of about 1.55.
  AddBox({0, -0.68f, 12}, {20, 1, 20}, {-10, 0, 0});
  // The first stair begins at z = 42 - 20 = 22 with its top at 1.7, a small step up from the ramp.
  // Each further one begins 0.7 later and 0.2 higher, up to 5.5 at z = 35.3, and they are long
  // enough to carry the walker past 40.
  for (int i = 0; i < 20; ++i) AddBox({0, 1.5f + 0.2f * i, 42 + 0.7f * i}, {20, 0.4f, 40});
  for (const char* prefab : {"motion/biped", "motion/spider"}) {
    AddWalker(0, prefab);
    // Walks 24 metres at a coarse 20 frames a second, then up to 25 more at 144, so both the ramp
    // and the stairs are crossed and the feet are held to a centimetre at either rate.
    EXPECT_LT(Walk(2, 12, 1 / 20.f), 0.01f) << prefab;
    EXPECT_LT(Walk(5, 5, 1 / 144.f), 0.01f) << prefab;
    EXPECT_GT(object->transform->Position().z, 40) << prefab;
    EXPECT_GT(object->transform->Position().y, 4.5f) << prefab;
    EXPECT_LT(Tilt(), 20) << prefab;
    Object::DestroyImmediate(object);
  }
}

/// At a run they swung through the floor, half a metre deep.
TEST_F(WalkerTest, SwingsItsFeetAboveTheGround) {
  AddWalker(0, "enemies/runner/runner");
  world.Run(1);
  float lowest = 0;
  for (int frame = 0; frame < 180; ++frame) {
    // The speed is forced in each frame and just the falling speed is left as it is, so the run
    // does not depend on how well the walker drives itself: 3 seconds at 8.5 make about 25 metres.
    body->SetVelocity({0, body->Velocity().y, 8.5f});
    world.Step();
    for (const SteppingLeg* leg : walker->walker.legs)
      lowest = std::min(lowest, leg->footPosition.y);
  }
  EXPECT_GT(lowest, -0.05f);
  EXPECT_GT(object->transform->Position().z, 20);
}

TEST_F(WalkerTest, TellsOfALegWithoutLength) {
  // Listens before the parts are made, so that a message at any point of the setup is caught.
  LogCapture log;
  object = world.Create("Walker", {0, 1, 0});
  object->AddComponent<Rigidbody>();
  object->AddComponent<WalkerBodyComponent>();
  const auto hip = GameObject::Create("Hip", object->transform);
  hip->AddComponent<TargetHandle>();
  hip->AddComponent<SolverComponent>();
  world.Step();
  EXPECT_TRUE(log.Contains("no length"));
}

TEST_F(WalkerTest, NeverCrossesItsFeet) {
  AddWalker();
  for (const float speed : {2.f, 5.f}) {
    walker->walkSpeed = speed;
    // Larger than any distance between two feet, so the first pair that stands replaces it.
    float closest = 9;
    for (int i = 0; i < 200; ++i) {
      walker->walkerTargetPosition = object->transform->Position() + Vector3::Right * speed;
      world.Step(0.02f);
      // The difference is signed: it turns negative when the second foot stands to the left of the
      // first. A foot in the air may be anywhere, so both must be planted.
      const auto& legs = walker->walker.legs;
      if (legs[0]->planted && legs[1]->planted)
        closest = std::min(closest, legs[1]->footPosition.x - legs[0]->footPosition.x);
    }
    EXPECT_GT(closest, -0.05f) << speed;
    EXPECT_LT(Tilt(), 30) << speed;
  }
  EXPECT_GT(object->transform->Position().x, 12);
}

TEST_F(WalkerTest, StaysBelowWhatIsTooHighForItsSteps) {
  // The top of the block is at 1 and its front at z = 5, well within the 16 metres that 8 seconds
  // at 2 allow.
  AddBox({0, 0, 15}, {20, 2, 20});
  for (const bool rejects : {false, true}) {
    AddWalker();
    world.Step();
    for (SteppingLeg* leg : walker->walker.legs) leg->rejectHighTargets = rejects;
    Walk(2, 8, 0.02f);
    // Without the refusal the walker climbs it and gets past the front, with it the walker stays
    // before it. Either way it must not lean.
    EXPECT_EQ(object->transform->Position().z > 5, !rejects);
    EXPECT_LT(Tilt(), 10);
    Object::DestroyImmediate(object);
  }
}

TEST_F(WalkerTest, WalksOnLegsThatTakeNoTimeToSwing) {
  AddWalker();
  world.Step();
  // Progress through a swing cannot be a share of a duration of 0. Should a NaN come of it, both
  // comparisons below would fail.
  for (SteppingLeg* leg : walker->walker.legs) leg->swingDuration = 0;
  Walk(2, 5, 0.02f);
  EXPECT_GT(object->transform->Position().z, 8);
  EXPECT_GT(object->transform->Position().y, 1.2f);
}

TEST_F(WalkerTest, StepsToWhereItRestsWhileItHardlyMoves) {
  SteppingLeg leg;
  leg.groundProbe = std::make_shared<FlatGroundProbe>();
  leg.hipPosition = {0.3f, 0.9f, 0};
  leg.Reset({});
  leg.restFoot = {0.3f, 0, 0};
  // A ten-thousandth of a metre a second still has a direction, but the step must stay near the
  // rest at x = 0.3. At 2 metres a second it has to reach ahead, past 0.4.
  for (const float speed : {1e-4f, 2.f}) {
    leg.SupportUpdate({speed, 0, 0}, {});
    EXPECT_EQ(leg.stepTarget.x > 0.4f, speed > 1) << leg.stepTarget.x;
  }
}

TEST_F(WalkerTest, StaysOnItsFeetWhileItTurnsRound) {
  for (const char* prefab : {"motion/biped", "motion/spider"})
    for (const float way : {0.f, 12.f}) {
      AddWalker(0, prefab);
      world.Run(2);
      const float height = object->transform->Position().y;
      walker->walkerTargetPosition = {0, 0, way};
      // 170 degrees and not 180, so that there is one shorter way round.
      walker->walkerTargetRotation = Quaternion::Euler({0, 170, 0});
      for (int frame = 0; frame < 120; ++frame) {
        world.Step();
        // Checked in each frame, since a walker that stumbled and rose again would look well at
        // the end.
        ASSERT_GT(object->transform->Position().y, 0.8f * height) << prefab << ' ' << way;
      }
      EXPECT_LT(Quaternion::Angle(body->Rotation(), walker->walkerTargetRotation), 15);
      Object::DestroyImmediate(object);
    }
}

TEST_F(WalkerTest, LimpsAsFarAsItIsTold) {
  for (const float offset : {0.3f, 0.5f, 0.7f}) {
    AddWalker();
    walker->walker.phaseOffset = offset;
    Walk(2, 2, 0.02f);
    std::array<float, 2> landing{};
    // Both count as standing at first, so a foot that is already down is not taken for a landing.
    std::array<bool, 2> stood{true, true};
    float sum = 0, count = 0;
    for (float time = 0; time < 6; time += 0.01f) {
      // Half a frame's time makes Walk take exactly one step of 0.01.
      Walk(2, 0.005f, 0.01f);
      for (int i = 0; i < 2; ++i) {
        const bool stands = walker->walker.legs[i]->planted;
        // The order matters: for a foot in the air the exchange is skipped and the body of the if
        // notes it as lifted. For a standing one the exchange notes it and gives the old state, so
        // just a foot that has this moment come down gets past.
        if (!stands || std::exchange(stood[i], stands)) {
          stood[i] = stands;
          continue;
        }
        // A whole cycle runs from one landing of the first foot to its next. With landings at 1.0
        // and 2.0, and the second foot at 1.7, the share is 0.3 / 1.0 = 0.3. A cycle counts if the
        // second foot landed within it.
        if (i == 0 && landing[0] > 0 && landing[1] > landing[0]) {
          sum += (time - landing[1]) / (time - landing[0]);
          ++count;
        }
        landing[i] = time;
      }
    }
    EXPECT_NEAR(sum / count, offset, 0.1f);
    Object::DestroyImmediate(object);
  }
}

/// Its hull rolls with its steps, while the body below stays as it is.
TEST_F(WalkerTest, ShowsItsStepsInItsHull) {
  AddWalker();
  const auto turned = [&](float blend) {
    walker->walker.visualRotationBlend = blend;
    float most = 0;
    for (int i = 0; i < 150; ++i) {
      Walk(2, 0.02f, 0.02f);
      // The greatest angle over the 150 frames is kept, since a rolling hull passes through level
      // again and again.
      most = std::max(most, Quaternion::Angle(walker->visual->Rotation(), body->Rotation()));
    }
    return most;
  };
  EXPECT_LT(turned(0), 0.5f);
  // At a full blend the hull must be seen to roll, but by less than 40 degrees.
  const float rolls = turned(1);
  EXPECT_GT(rolls, 4);
  EXPECT_LT(rolls, 40);
}

TEST_F(WalkerTest, IsCarriedByWhatItStandsOn) {
  const auto platform = AddBox({0, 0.5f, 0}, {60, 1, 60});
  platform->AddComponent<Rigidbody>()->SetKinematic(true);
  AddWalker(1);
  float worst = Walk(0, 2, 0.02f, platform);
  EXPECT_TRUE(walker->IsResting());
  for (int i = 1; i < 200; ++i) {
    // At 0.02 s a frame that is 2 metres a second sideways and 1 upwards, 8 metres in all. The
    // walker has no target of its own there and must be carried.
    platform->GetComponent<Rigidbody>()->MovePosition({0.04f * i, 0.5f + 0.02f * i, 0});
    worst = std::max(worst, Walk(0, 0.02f, 0.02f, platform));
  }
  EXPECT_LT(worst, 0.01f);
  EXPECT_NEAR(object->transform->Position().x, platform->transform->Position().x, 0.5f);
}

TEST_F(WalkerTest, GetsUpAsSoonOnALiftThatMoves) {
  const auto lift = AddBox({0, 0.5f, 0}, {8, 1, 8});
  lift->AddComponent<Rigidbody>()->SetKinematic(true);
  // The lift rises in the second case and sinks as far in the third, so that it is back at its
  // first height at the end.
  for (const float speed : {0.f, 5.f, -5.f}) {  // metres a second
    const float ground = lift->transform->Position().y + 0.5f;
    // Takes off the 1.35 that AddWalker adds, so the runner is spawned right at the top of the
    // lift.
    AddWalker(ground - 1.35f, "enemies/runner/runner");
    float lay = 0;
    for (float time = 0; time < 8; time += 0.02f) {
      const Vector3 place = lift->transform->Position();
      // The speed grows over the first second, so the lift does not set off with a jerk.
      lift->GetComponent<Rigidbody>()->MovePosition(
          place + Vector3::Up * (speed * std::min(time, 1.f) * 0.02f));
      world.Step(0.02f);
      // Knocked down once: lay stops being 0 as soon as the fall is counted below.
      if (lay == 0 && time > 1.5f) object->GetComponent<StunnableBody>()->KnockDownFromEffect(1);
      if (!fall->IsUp()) lay += 0.02f;
    }
    // The same limit holds for each speed. A body that judged its rest by its speed in the world
    // would not find it on a moving lift.
    EXPECT_LT(lay, 4) << speed;
    Object::DestroyImmediate(object);
  }
}

TEST_F(WalkerTest, StandsAtOnceWhereItIsPut) {
  for (const char* prefab : {"motion/biped", "enemies/runner/runner"}) {
    AddWalker(0, prefab);
    world.Run(1);
    const Vector3 place = body->Position() + Vector3::Right * 20;
    // The target moves too, or the walker would set off back to where it came from.
    walker->walkerTargetPosition = place;
    body->SetPosition(place);
    world.Run(0.2f);
    for (const SteppingLeg* leg : walker->walker.legs) {
      EXPECT_TRUE(leg->planted) << prefab;
      // Feet left behind at the old place would be about 20 metres away.
      EXPECT_LT(Vector3::Distance(leg->footPosition, body->Position()), 2.5f) << prefab;
    }
    Object::DestroyImmediate(object);
  }
}

TEST_F(WalkerTest, GoesOnWhenItLosesALeg) {
  AddWalker(0, "motion/spider");
  Walk(2, 1, 0.02f);
  Object::DestroyImmediate(rigs[0]->gameObject);
  // Keeps rigs in step with the walker's legs, and keeps Walk from reading a rig that is gone.
  rigs.erase(rigs.begin());
  EXPECT_LT(Walk(2, 6, 0.02f), 0.01f);
  EXPECT_GT(object->transform->Position().z, 8);
  EXPECT_LT(Tilt(), 30);
}

TEST_F(WalkerTest, IsHeardWhereItTreads) {
  SoundCapture sounds;
  world.Create<SoundEventManager>();
  AddWalker();
  Walk(2, 4, 0.02f);
  // Steps are counted within bounds: too few would mean silent feet, too many that one tread is
  // heard several times.
  EXPECT_GT(sounds.Events().size(), 5u);
  EXPECT_LT(sounds.Events().size(), 16u);
  sounds.Clear();
  Walk(0, 2, 0.02f);
  EXPECT_LT(sounds.Events().size(), 5u);  // it comes to a stand
}

TEST_F(WalkerTest, CatchesASmallPushAndFallsFromALargeOne) {
  AddWalker();
  world.Run(1);
  Push({2, 0, 0});
  world.Run(1.5f);
  // The small push is caught on its feet. The same push at 5 instead of 2 has to bring it down,
  // and in the 7 seconds after that it must rise to its old height.
  EXPECT_FALSE(fall->IsLimp());
  EXPECT_LT(Tilt(), 5);

  Push({5, 0, 0});
  world.Run(1);
  EXPECT_TRUE(fall->IsLimp());
  EXPECT_GT(Tilt(), 40);
  world.Run(7);
  EXPECT_TRUE(fall->IsUp());
  EXPECT_LT(Tilt(), 5);
  EXPECT_NEAR(object->transform->Position().y, 1.35f, 0.2f);
}

TEST_F(WalkerTest, GetsUpAHundredTimesInOnePiece) {
  AddWalker();
  // Two obstacles lie about, so that some of the falls end on an edge or against a side.
  AddBox({0, 0.2f, 9}, {3, 0.4f, 3}, {0, 30, 0});
  AddBox({-7, 0.5f, -7}, {2, 1, 5});
  float worst = 0;
  for (int i = 0; i < 100; ++i) {
    world.Run(0.5f);
    // Turning by 37 degrees each time gives a hundred different directions. The strength runs from
    // 5 to 11 and the lift from 0 to 2: push 8 goes to 296 degrees with 6 forwards and 2 upwards.
    Push(Quaternion::Euler({0, 37.f * i, 0}) * Vector3(0, i % 3, 5 + i % 7));
    int frame = 0;
    // Runs for at least 60 frames, since just after the push the walker may still count as up, and
    // for 1200 at most, so that one that stays down ends the test instead of hanging it.
    do {
      world.Step();
      // The lower bone has to begin where the upper one ends, as they are drawn, through fall and
      // rise alike.
      for (const auto& rig : rigs)
        worst = std::max(
            worst, Vector3::Distance(rig->Bones()[0].ShownEnd(), rig->Bones()[1].ShownStart()));
    } while ((frame < 60 || !fall->IsUp()) && ++frame < 1200);
    ASSERT_TRUE(fall->IsUp()) << i;
    EXPECT_LT(Tilt(), 25) << i;
    // A hundred pushes could carry it off the floor, which ends 200 metres from the middle.
    if (object->transform->Position().Magnitude() > 60) body->SetPosition({0, 1.35f, 0});
  }
  EXPECT_LT(worst, 0.1f);
  world.Run(1);  // and its legs are below it again
  const float before = object->transform->Position().z;
  Walk(2, 3, 0.02f);
  EXPECT_GT(object->transform->Position().z, before + 4);
}

TEST_F(WalkerTest, GathersItsLegsWithoutThrowingItsKneesAbout) {
  float worst = 0;  // metres in a fiftieth of a second
  float apart = 0;  // metres from a hip to its leg, while it lies
  for (int i = 0; i < 12; ++i) {
    AddWalker(0, i < 8 ? "enemies/runner/runner" : "motion/spider");
    world.Run(0.5f);
    fall->GoLimp();
    const Vector3 aside = Quaternion::Euler({0, 50.f * i, 0}) * Vector3::Right;
    body->AddForce(aside * 6 + Vector3::Up * (i % 4), ForceMode::VelocityChange);
    body->AddTorque(Vector3::Cross(Vector3::Up, aside) * 4, ForceMode::VelocityChange);
    std::vector<Ref<SegmentRig>> legs;
    for (const auto& handle : walker->LegHandles())
      legs.push_back(handle->GetComponent<SegmentRig>());
    // Every other runner sleeps and wakes in the middle of its fall, which must not tear its legs
    // off or keep it down.
    if (const auto sleeper = object->GetComponent<StunnableBody>(); sleeper && i % 2) {
      world.Run(0.4f);
      sleeper->Sleep();  // he has left the room
      world.Step();
      sleeper->Wake();
    }
    std::vector<Vector3> before(legs.size());
    for (int step = 0; step < 600 && !fall->IsUp(); ++step) {
      const bool lay = fall->IsLimp();
      world.Step(0.02f);
      for (std::size_t k = 0; k < legs.size(); ++k) {
        // Taken from the body, so that the flight of the whole walker does not count as movement
        // of the knee.
        const Vector3 knee = legs[k]->Bones()[1].ShownStart() - object->transform->Position();
        // Steps that begin and end limp are left out, for there physics may fling the leg. What
        // counts is the change to standing and the rise itself. The limp steps still fill before,
        // so the first compared step has a true predecessor.
        if (!lay || !fall->IsLimp()) worst = std::max(worst, Vector3::Distance(knee, before[k]));
        before[k] = knee;
        const Vector3 hip = legs[k]->transform->Position();
        apart = std::max(apart, Vector3::Distance(hip, legs[k]->Bones()[0].ShownStart()));
      }
    }
    EXPECT_TRUE(fall->IsUp()) << i;
    Object::DestroyImmediate(object);
  }
  EXPECT_LT(worst, 0.4f);
  EXPECT_LT(apart, 0.1f);
}

TEST_F(WalkerTest, StandsInAnySizeAndFallsWhileItIsStunned) {
  for (const char* name : {"enemies/runner/runner", "enemies/runner/hatchling"}) {
    const auto runner = world.Spawn(name);
    world.Run(0.5f);
    runner->GetComponent<StunnableBody>()->KnockDownFromEffect(2);
    // Just short of the 2 seconds of the stun, so it must still lie with its knees below its hips.
    world.Run(1.9f);
    for (const auto& leg : runner->GetComponentsInChildren<TwoBoneRig>())
      EXPECT_LT(leg->Bones()[1].ShownStart().y, leg->transform->Position().y) << name;
    world.Run(4);
    EXPECT_TRUE(runner->GetComponent<WalkerFall>()->IsUp()) << name;
    // A fall frees the rotation. If it were not frozen again, physics could tip the runner over
    // once it stands.
    EXPECT_EQ(runner->GetComponent<Rigidbody>()->Constraints(), Rigidbody::kFreezeRotation);
    for (const auto& leg : runner->GetComponentsInChildren<TwoBoneRig>())
      EXPECT_NEAR(Foot(*leg).y, 0, 0.02f) << name;
    Object::DestroyImmediate(runner);
  }
}

/// Frames are shorter than steps of the physics.
TEST_F(WalkerTest, FallsFromWhereItIs) {
  const auto doll = world.Spawn("motion/doll", {0, 3, 0});
  world.Run(0.5f);
  doll->transform->SetPosition({9, 3, 0});
  std::vector<Vector3> places;
  const auto bones = doll->GetComponentsInChildren<Rigidbody>();
  for (const auto& bone : bones) places.push_back(bone->Position());
  // Without bones the loop at the end would check nothing and pass.
  ASSERT_GT(places.size(), 2u);
  doll->GetComponent<SimplePoseKeeper>()->EnableRagdoll();
  // A millisecond holds no physics step of its own, so the bones must be where they were seen as
  // soon as the ragdoll takes over, 9 metres from where the doll was spawned.
  world.Step(0.001f);
  for (std::size_t i = 0; i < bones.size(); ++i)
    EXPECT_LT(Vector3::Distance(bones[i]->Position(), places[i]), 0.2f);
}

}  // namespace
}  // namespace halvorn

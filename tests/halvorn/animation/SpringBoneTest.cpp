/*
 * Swings a hanging chain of bones and checks that it lags, collides and comes to rest alike
 * whatever the frame rate. Tail builds the bones and links them to a chain component; a test then
 * moves the owner, steps the world and reads the bones, which the chain writes back after
 * simulating them. Distances are taken between drawn places where the owner moves with physics,
 * because the chain, the body and the frames do not step together. The colliders are also tried
 * alone, by pushing single points.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/animation/springs/SpringBoneChain.h"
#include "halvorn/animation/springs/SpringBoneCollider.h"

namespace halvorn {
namespace {

constexpr float kBone = 0.3f;  // metres

/// Five bones that hang down from a thing one can carry about.
struct Tail {
  explicit Tail(World& world) : chain(world.Create<SpringBoneChain>({0, 3, 0})) {
    Ref<Transform> last = chain->transform;
    for (int i = 0; i < 5; ++i) {
      last = GameObject::Create("Bone", last)->transform;
      // The first bone sits on the chain itself and each further one hangs 0.3 below its parent,
      // so the last rests at 3 - 4 * 0.3 = 1.8.
      last->SetLocalPosition(i ? Vector3::Down * kBone : Vector3::Zero);
      bones.push_back(last);
    }
    chain->root = bones[0];
    // Adds a free point beyond the last bone. Without it the last bone would have nothing to turn
    // towards.
    chain->endLength = 1;
    chain->stiffness = 0.05f;
    chain->elasticity = 0.02f;
    chain->radius = 0.02f;
  }

  Ref<SpringBoneChain> chain;
  std::vector<Ref<Transform>> bones;
};

TEST(SpringBoneChain, SwingsRoundWhatIsInItsWayAtAnyFrameRate) {
  constexpr float kBall = 0.4f;
  for (const float rate : {20.f, 60.f, 240.f}) {
    SCOPED_TRACE(rate);
    World world;
    Tail tail(world);
    // The ball reaches from x = 0.3 to 1.1, clear of the tail at rest but in the way of a swing of
    // up to 1.5 metres.
    const auto ball = world.Create<SpringBoneCollider>({0.7f, 2.2f, 0});
    ball->radius = kBall;
    tail.chain->colliders = {ball};
    world.Step();
    // Taken after a first step and before anything moves, as the place to which the tail must
    // return.
    const Vector3 rest = tail.bones[4]->Position();
    float deepest = kBall, furthest = 0;
    for (float time = 0; time < 6; time += 1 / rate) {
      // The swing grows over the first second, is full until the third and has died away at the
      // fourth, which leaves two seconds for the tail to come to rest.
      const float swing = std::min({time, 1.f, std::max(4 - time, 0.f)}) * std::sin(time * 5);
      tail.chain->transform->SetPosition({1.5f * swing, 3, 0});
      world.Step(1 / rate);
      // Starts at 1, since the first bone rides on the owner and has no bone above it to measure
      // from.
      for (std::size_t i = 1; i < tail.bones.size(); ++i) {
        const Vector3 place = tail.bones[i]->Position();
        // Neither the ball nor a long frame may stretch a bone by more than 3 millimetres.
        ASSERT_NEAR(Vector3::Distance(place, tail.bones[i - 1]->Position()), kBone, 0.003f);
        deepest = std::min(deepest, Vector3::Distance(place, ball->transform->Position()));
        furthest = std::max(furthest, std::fabs(place.x - tail.chain->transform->Position().x));
      }
    }
    EXPECT_GT(furthest, 0.3f);  // it does swing
    // A bone may sink into the ball by a tenth of its radius, to 0.36 from the middle, for a
    // moment.
    EXPECT_GT(deepest, kBall * 0.9f);
    EXPECT_NEAR(Vector3::Distance(tail.bones[4]->Position(), rest), 0, 0.05f);
  }
}

TEST(SpringBoneChain, LagsBehindAsFarAtAnyFrameRate) {
  for (const float rate : {20.f, 30.f, 60.f, 100.f, 144.f, 240.f}) {
    World world;
    Tail tail(world);
    float lag = 0;
    // Moves at 4 metres a second at each rate, 0.2 a frame at 20 and 0.017 at 240, so the lag must
    // come out the same. It is near the 1.2 metres of the tail, which trails almost flat.
    for (float x = 0; x < 6; x += 4 / rate) {
      tail.chain->transform->SetPosition({x, 3, 0});
      world.Step(1 / rate);
      lag = std::max(lag, x - tail.bones[4]->Position().x);
    }
    EXPECT_NEAR(lag, 1.12f, 0.03f) << rate;
  }
}

TEST(SpringBoneChain, FollowsItsAnimationAsFarAsItIsStiff) {
  World world;
  Tail tail(world);
  tail.chain->stiffness = 1;
  tail.chain->force = {0.1f, 0, 0};
  world.Run(0.5f);
  // At full stiffness the pose of the animation wins even over a steady force.
  EXPECT_NEAR(tail.bones[4]->Position().x, 0, 0.001f);
  tail.chain->SetStiffness(0);
  world.Run(0.5f);
  EXPECT_GT(tail.bones[4]->Position().x, 0.3f);
  tail.chain->SetWeight(0);
  // Read without a step in between: taking the weight away must put the animated pose back at
  // once.
  EXPECT_NEAR(tail.bones[4]->Position().x, 0, 0.001f);
}

TEST(SpringBoneChain, FeelsGravityOnlyWhenItIsTurned) {
  World world;
  Tail tail(world);
  tail.chain->gravity = {0, -0.005f, 0};
  world.Run(0.5f);
  // Gravity along the direction in which the tail rests is already part of its pose, so it must
  // not pull the tail any further than 1.8.
  EXPECT_NEAR(tail.bones[4]->Position().y, 3 - 4 * kBone, 0.001f);
  // Now the pose points sideways at a height of 3, and gravity acts across it, so the tail has to
  // sag.
  tail.chain->transform->SetEulerAngles({0, 0, 90});
  world.Run(2);
  EXPECT_LT(tail.bones[4]->Position().y, 2.7f);
}

TEST(SpringBoneChain, HangsStillWhereItsOwnerIsPutAllAtOnce) {
  World world;
  Tail tail(world);
  world.Run(0.5f);
  tail.chain->transform->SetPosition({10, 3, 0});
  for (int frame = 0; frame < 30; ++frame) {
    world.Step();
    // Checked in each frame and not just at the end, since a jump of 10 metres taken for movement
    // would send the tail swinging at first.
    ASSERT_NEAR(tail.bones[4]->Position().x, 10, 0.001f);
  }
}

TEST(SpringBoneChain, SwingsASingleBoneOnAMachineIfItHasAFreeEnd) {
  for (const bool hasEnd : {false, true}) {
    World world;
    const auto machine = world.Create<SmoothMotion>();
    const auto antenna = GameObject::Create("Antenna", machine->transform);
    antenna->transform->SetLocalPosition(Vector3::Up);
    const auto chain = antenna->AddComponent<SpringBoneChain>();
    chain->root = antenna->transform;
    // The bool becomes a length of 1 or 0.
    chain->endLength = hasEnd;
    LogCapture log;
    for (int frame = 0; frame < 30; ++frame) {
      machine->transform->Translate({0.05f, 0, 0});
      world.Step();
    }
    // At 0.05 a frame the free end trails a little and tilts the antenna by about 3 degrees.
    // Without an end there is nothing to swing, so the bone stays upright and the log has to name
    // the setting.
    EXPECT_NEAR(antenna->transform->EulerAngles().z, hasEnd ? 3 : 0, 0.5f);
    EXPECT_EQ(log.Contains("endLength"), !hasEnd);
  }
}

/// Whether it belongs to what moves in steps, or to something on that; also where it lies on a
/// ball.
TEST(SpringBoneChain, TrailsSteadilyBehindABody) {
  for (const bool isOnBody : {false, true}) {
    World world;
    Tail tail(world);
    // In the first case the chain sits on a child of the body, in the second on the body's own
    // object.
    const auto body = isOnBody ? Ref<GameObject>(tail.chain->gameObject) : world.Create("Body");
    if (!isOnBody) tail.chain->transform->SetParent(body->transform);
    const auto pushed = body->AddComponent<Rigidbody>();
    pushed->useGravity = false;
    body->AddComponent<SmoothMotion>();
    const auto ball =
        GameObject::Create("Ball", body->transform)->AddComponent<SpringBoneCollider>();
    // The ball travels with the body, behind it at the height of the tail, so that the trailing
    // bones come to lie on it.
    ball->transform->SetPosition({-0.8f, 2.2f, 0});
    tail.chain->colliders = {ball};
    pushed->SetVelocity({5, 0, 0});
    world.Run(3);
    const auto lag = [&] {
      world.Step(1 / 77.f);  // no whole number of which is a step of the chain
      return SmoothMotion::SeenPlace(*tail.bones[0]).x - SmoothMotion::SeenPlace(*tail.bones[4]).x;
    };
    const float first = lag();
    EXPECT_GT(first, 0.4f);
    // Each call steps one more frame. A chain that followed the steps of the body instead of its
    // drawn place would make the lag jump from frame to frame.
    for (int frame = 0; frame < 6; ++frame) EXPECT_NEAR(lag(), first, 0.005f) << isOnBody;
  }
}

TEST(SpringBoneChain, GrowsFromNothingWithoutFoldingUp) {
  World world;
  Tail tail(world);
  for (int frame = 0; frame <= 60; ++frame) {
    // In the first frame the scale is 0 and the bones all lie in one point, which gives no
    // direction from one to the next. The tail must still hang straight once it has grown.
    tail.chain->transform->SetLocalScale(Vector3::One * (static_cast<float>(frame) / 60));
    world.Step();
  }
  world.Run(1);
  EXPECT_NEAR(tail.bones[4]->Position().y, 3 - 4 * kBone, 0.01f);
}

TEST(SpringBoneChain, GoesOnWithoutTheBonesThatWereShotOff) {
  World world;
  Tail tail(world);
  tail.chain->force = {0.05f, 0, 0};
  world.Run(0.2f);
  // The fifth bone is a child of this one and goes with it, which leaves three. The chain is in
  // use at that moment and has to drop both without a word in the log.
  Object::Destroy(tail.bones[3]->gameObject);
  LogCapture log;
  world.Run(0.5f);
  EXPECT_TRUE(log.Lines().empty());
  EXPECT_EQ(tail.chain->Points().size(), 4u);  // three bones and a free end
}

TEST(SpringBoneCollider, KeepsPointsOutOrIn) {
  using enum SpringColliderBound;
  struct Case {
    SpringColliderBound bound;
    float radius, height;
    Vector3 from, to;
  };
  // The point has a radius of 0.1. Outside a ball of 0.5 it is moved to 0.6, or left alone at 0.7.
  // A height of 2 makes a capsule whose caps are centred 2 / 2 - 0.5 = 0.5 from the middle, so
  // above that the point goes to 0.5 + 0.6 = 1.1. Inside, the radii are subtracted: 1 - 0.1 = 0.9,
  // and for a height of 4, -1 - 0.9 = -1.9.
  for (const Case& it : {Case{Outside, 0.5f, 0, {0.3f, 0, 0}, {0.6f, 0, 0}},
                         Case{Outside, 0.5f, 0, {0.7f, 0, 0}, {0.7f, 0, 0}},
                         Case{Outside, 0.5f, 2, {0.2f, 0.4f, 0}, {0.6f, 0.4f, 0}},
                         Case{Outside, 0.5f, 2, {0, 0.8f, 0}, {0, 1.1f, 0}},
                         Case{Inside, 1, 0, {1.5f, 0, 0}, {0.9f, 0, 0}},
                         Case{Inside, 1, 4, {0, -3, 0}, {0, -1.9f, 0}}}) {
    World world;
    const auto collider = world.Create<SpringBoneCollider>();
    collider->bound = it.bound;
    collider->radius = it.radius;
    collider->height = it.height;
    collider->direction = SpringColliderDirection::Y;
    Vector3 point = it.from;
    // The point is changed in place.
    collider->Collide(point, 0.1f);
    EXPECT_NEAR(Vector3::Distance(point, it.to), 0, 0.001f) << it.from.x << ' ' << it.from.y;
  }
}

}  // namespace
}  // namespace halvorn

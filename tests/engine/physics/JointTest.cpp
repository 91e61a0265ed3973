/*
 * Ties spheres together or to the world with joints and checks where they are after some simulated
 * time. The Joints fixture makes the bodies and attaches a joint to the first of a pair; each test
 * then sets what is special to its joint type and runs the world. Expected places follow from
 * geometry and from the weight that hangs on each spring, with tolerances for the solver.
 */
#include "engine/physics/Joint.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"

namespace engine {
namespace {

struct Joints : testing::Test {
  World world;

  Ref<Rigidbody> Body(Vector3 at) {
    auto collider = world.Create<SphereCollider>(at);
    return collider->gameObject->AddComponent<Rigidbody>();
  }
  // The anchor is in the local space of body, which also carries the joint. A null other ties body
  // to a fixed place in the world.
  template <class T>
  Ref<T> Join(Ref<Rigidbody> body, Ref<Rigidbody> other, Vector3 anchor = {}) {
    auto joint = body->gameObject->AddComponent<T>();
    joint->connectedBody = other;
    joint->anchor = anchor;
    return joint;
  }
};

TEST_F(Joints, HoldWhatTheyTie) {
  auto fixed = Body({0, 5, 0}), hanging = Body({10, 5, 0}), held = Body({11, 5, 0});
  Join<FixedJoint>(fixed, nullptr);
  // The anchor puts the hinge at (9, 5, 0). The first sphere stays 1 m from it, and the one welded
  // to that sphere 2 m.
  auto hinge = Join<HingeJoint>(hanging, nullptr, {-1, 0, 0});  // swings about z
  hinge->axis = Vector3::Forward;
  Join<FixedJoint>(held, hanging);
  world.Run(2);
  EXPECT_LT(Vector3::Distance(fixed->Position(), {0, 5, 0}), 0.01f);
  EXPECT_NEAR(Vector3::Distance(hanging->Position(), {9, 5, 0}), 1, 0.02f);
  EXPECT_NEAR(Vector3::Distance(held->Position(), {9, 5, 0}), 2, 0.05f);
  EXPECT_LT(held->Position().y, 4.9f);
  EXPECT_NEAR(held->Position().z, 0, 1e-3f);

  Object::Destroy(hinge);
  world.Run(1);
  EXPECT_LT(hanging->Position().y, 2);
}

TEST_F(Joints, StopAtTheirLimits) {
  for (const float push : {1.f, -1.f}) {
    auto door = Body({0, 0, 0});
    door->useGravity = false;
    door->maxAngularVelocity = 3;
    auto hinge = Join<HingeJoint>(door, nullptr);
    hinge->axis = Vector3::Up;
    hinge->useLimits = true;
    hinge->limits = {-10, 45};
    // The torque is renewed before each step and pushes on against the stop, so the angle must
    // hold under load.
    for (int i = 0; i < 100; ++i) {
      door->AddTorque({0, push, 0});
      world.Step(Time::fixedDeltaTime);
    }
    // DeltaAngle brings the angle into a signed range: 350 degrees reads as -10.
    EXPECT_NEAR(Mathf::DeltaAngle(0, door->transform->EulerAngles().y), push > 0 ? 45 : -10, 2);
    Object::DestroyImmediate(door->gameObject);
  }
}

/// A chain of six hangs from a peg, whatever the strength of its springs.
TEST_F(Joints, SpringsHoldTheirDistanceWithoutShaking) {
  for (const float strength : {50.f, 5000.f, 50000.f}) {
    std::vector<Ref<Rigidbody>> chain;
    for (int i = 0; i < 7; ++i) chain.push_back(Body({i * 2.f, 0, 0}));
    chain[0]->SetKinematic(true);
    for (int i = 0; i < 6; ++i) {
      auto spring = Join<SpringJoint>(chain[i + 1], chain[i]);
      // With this off, the spring measures from the centre of the upper body, not from a point
      // derived from where the two happened to start.
      spring->autoConfigureConnectedAnchor = false;
      spring->spring = strength;
      spring->damper = 5;
      spring->maxDistance = 2;
      chain[i + 1]->drag = 0.5f;
    }
    world.Run(20);
    const Vector3 end = chain[6]->Position();
    // The top spring carries six weights, the next five, down to one: 21 in all. At strength 50
    // the chain grows by about 4.1 m, at 5000 by about 4 cm.
    const float stretch = 21 * 9.81f / strength;  // the lower ones hang on the upper ones
    EXPECT_NEAR(end.y, -12 - stretch, 0.2f + stretch * 0.05f) << strength;
    EXPECT_NEAR(end.x, 0, 0.5f) << strength;
    EXPECT_LT(chain[6]->Velocity().Magnitude(), 0.5f) << strength;
    for (const auto& body : chain) Object::DestroyImmediate(body->gameObject);
  }
}

TEST_F(Joints, CanBeLoosenedRetiedAndBroken) {
  auto peg = Body({0, 5, 0}), weight = Body({0, 3, 0});
  peg->SetKinematic(true);
  auto spring = Join<SpringJoint>(weight, peg);
  spring->autoConfigureConnectedAnchor = false;
  spring->spring = 5000;
  spring->maxDistance = 2;
  world.Run(0.5f);
  EXPECT_NEAR(weight->Position().y, 3, 0.05f);
  spring->spring = 0;
  // Without its spring the weight falls about 1.2 m, from 3 to below 2.
  world.Run(0.5f);
  EXPECT_LT(weight->Position().y, 2);
  spring->spring = 5000;
  spring->damper = 100;
  world.Run(3);
  EXPECT_NEAR(weight->Position().y, 3, 0.05f);
  // Holding the weight takes about 9.8 N, more than this limit, so the joint breaks and the
  // reference to it becomes false.
  spring->breakForce = 5;
  world.Run(0.5f);
  EXPECT_FALSE(spring);
  EXPECT_LT(weight->Position().y, 2.5f);
}

}  // namespace
}  // namespace engine

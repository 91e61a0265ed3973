/*
 * Poses arm and leg rigs in a small simulated world and checks where their bones end up. Each test
 * makes a rig with loose bone objects, sets lengths and a target, steps the world so that the rig
 * writes its pose, and reads the result back through boundTransforms, whose order runs from the
 * root of the limb to its tip. The later tests build a ragdoll from a posed limb, so there a step
 * must come before BuildRagdoll, and the rig is switched off afterwards to leave the bones to
 * physics.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/World.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/animation/limbs/LimbRigs.h"

namespace halvorn {
namespace {

/// A limb at the height of 5 whose bones have objects of their own.
template <class Rig>
Ref<Rig> Add(World& world, int bones) {
  const auto rig = world.Create<Rig>({0, 5, 0});
  // The bones are not parented to the rig, so they go where it goes only if the rig writes their
  // places itself.
  for (int i = 0; i < bones; ++i) rig->boundTransforms.push_back(world.Create("Bone")->transform);
  return rig;
}

TEST(LimbRig, ReachesAsFarAsItsBonesAllow) {
  struct Case {
    float upper, lower, distance, reached;
  };
  // The first target is within reach. The second, at 3, is beyond 1 + 1, and the arm stops at
  // 1.98, just short of straight. The third, at 0.2, is nearer than the bones can fold, so the tip
  // stays at 1 - 0.4 = 0.6.
  for (const Case& it : {Case{1, 1, 1.5f, 1.5f}, Case{1, 1, 3, 1.98f}, Case{1, 0.4f, 0.2f, 0.6f}}) {
    World world;
    const auto arm = Add<TwoBoneRig>(world, 2);
    arm->upperLength = it.upper;
    arm->lowerLength = it.lower;
    arm->target = world.Create("Target", {it.distance, 5, 0})->transform;
    world.Step();
    const Transform &upper = *arm->boundTransforms[0], &lower = *arm->boundTransforms[1];
    // Two bones have just two objects, so the tip has to be worked out from the lower bone's
    // place, direction and length.
    EXPECT_NEAR((lower.Position() + lower.Forward() * it.lower).x, it.reached, 0.01f);
    EXPECT_NEAR(Vector3::Distance(lower.Position(), upper.Position()), it.upper, 0.01f);
    EXPECT_GE(lower.Position().y, 4.99f);  // its elbow points up
  }
}

TEST(LimbRig, GoesAlongWithItsOwnerWhileItHasNoTarget) {
  World world;
  const auto arm = Add<TwoBoneRig>(world, 2);
  world.Step();
  const Vector3 elbow = arm->boundTransforms[1]->Position();
  arm->transform->Translate({0, 0, 3});
  world.Step();
  EXPECT_EQ(arm->boundTransforms[1]->Position(), elbow + Vector3(0, 0, 3));
}

TEST(LimbRig, PointsItsElbowUpAtOnceAndAgainAfterItCrossedItsAxis) {
  World world;
  const auto arm = Add<TwoBoneRig>(world, 2);
  arm->target = world.Create("Target", {0, 5, 1.3f})->transform;
  const Transform& elbow = *arm->boundTransforms[1];
  world.Step();
  // With bones of 1 and a target 1.3 away, the elbow stands sqrt(1 - 0.65 * 0.65) = 0.76 above the
  // line between them, at 5.76.
  EXPECT_GT(elbow.Position().y, 5.7f);
  // The target swings from ahead over the top to behind. At 90 degrees the arm points straight up,
  // where "up" no longer tells which way the elbow should bend.
  for (int angle = 0; angle <= 180; ++angle) {
    arm->target->SetPosition(Vector3(0, 5, 0) +
                             Quaternion::Euler(-static_cast<float>(angle), 0, 0) *
                                 Vector3(0, 0, 1.3f));
    world.Step(1 / 240.f);
  }
  // A further second at rest gives the elbow time to turn up again, since it need not have done so
  // by the end of the sweep.
  for (int i = 0; i < 240; ++i) world.Step(1 / 240.f);
  EXPECT_GT(elbow.Position().y, 5.7f);
}

TEST(LimbRig, BendsThreeBonesFromEitherEnd) {
  for (const bool splitAtStart : {true, false}) {
    World world;
    const auto leg = Add<ThreeSegmentRig>(world, 4);
    leg->splitAtStart = splitAtStart;
    leg->target = world.Create("Target", {1.6f, 4, 0})->transform;
    world.Step();
    const auto place = [&](int bone) { return leg->boundTransforms[bone]->Position(); };
    for (int bone = 0; bone < 3; ++bone)
      EXPECT_NEAR(Vector3::Distance(place(bone), place(bone + 1)), 1, 0.01f) << bone;
    EXPECT_NEAR(Vector3::Distance(place(3), {1.6f, 4.4f, 0}), 0, 0.01f);  // an ankle above the sole
    // Which of the two middle joints is the high one may depend on the end at which the leg is
    // split, so either will do.
    EXPECT_GT(std::max(place(1).y, place(2).y), 5);
  }
}

TEST(LimbRig, KeepsThreeBonesTogetherHoweverNearItsTargetIs) {
  // Both legs have one bone longer than the other two together: 2 - 1.4 leaves 0.6, and 1.5 - 1.3
  // leaves 0.2. The ankle is wanted 0.1 from the hip, which neither can reach, so the test asks
  // for the bone lengths and not for the place of the foot.
  for (const Vector3 lengths : {Vector3(0.4f, 1, 2), Vector3(1.5f, 1, 0.3f)}) {
    for (const bool splitAtStart : {true, false}) {
      World world;
      const auto leg = Add<ThreeSegmentRig>(world, 4);
      leg->length1 = lengths.x;
      leg->length2 = lengths.y;
      leg->length3 = lengths.z;
      leg->middleSplit = 0.8f;
      leg->splitAtStart = splitAtStart;
      leg->target = world.Create("Target", {0.1f, 4.6f, 0})->transform;
      world.Step();
      const auto place = [&](int bone) { return leg->boundTransforms[bone]->Position(); };
      EXPECT_NEAR(Vector3::Distance(place(0), place(1)), lengths.x, 0.01f);
      EXPECT_NEAR(Vector3::Distance(place(1), place(2)), lengths.y, 0.01f);
      EXPECT_NEAR(Vector3::Distance(place(2), place(3)), lengths.z, 0.01f);
    }
  }
}

TEST(LimbRig, GivesItsObjectsBackToTheAnimation) {
  World world;
  const auto arm = Add<TwoBoneRig>(world, 2);
  arm->target = world.Create("Target", {2, 5, 0})->transform;
  arm->animationBlend = 1;
  world.Step();
  // No animation moves the bones here, so at a full blend they stay at the origin, where they were
  // created.
  EXPECT_EQ(arm->boundTransforms[1]->Position(), Vector3::Zero);
  arm->animationBlend = 0.5f;
  world.Step();
  // The outstretched arm has its elbow at about x = 1 and the animation has it at 0, so half a
  // blend gives 0.5.
  EXPECT_NEAR(arm->boundTransforms[1]->Position().x, 0.5f, 0.05f);
}

TEST(LimbRig, BecomesABodyThatFalls) {
  World world;
  const auto arm = Add<TwoSegmentRig>(world, 3);
  arm->target = world.Create("Target", {2, 5, 0})->transform;
  world.Step();
  arm->BuildRagdoll();
  // An enabled rig would go on writing its pose over the falling bodies.
  arm->SetEnabled(false);
  world.Run(0.5f);
  for (int bone = 0; bone < 3; ++bone) {
    const Transform& object = *arm->boundTransforms[bone];
    EXPECT_LT(object.Position().y, 4.5f);
    // Each hinge sits on the later of the two bones it joins, so the first bone has none.
    EXPECT_EQ(object.GetComponents<HingeJoint>().size(), bone ? 1u : 0u);
  }
  EXPECT_NEAR(
      Vector3::Distance(arm->boundTransforms[0]->Position(), arm->boundTransforms[1]->Position()),
      1, 0.05f);
}

/// Or it would turn over at once as it begins to reach again.
TEST(LimbRig, KeepsTheBendOfItsJointWhileItIsLimp) {
  World world;
  const auto leg = Add<TwoBoneRig>(world, 2);
  leg->target = world.Create("Target", leg->transform->Position() + Vector3(1.9f, 0, 0))->transform;
  world.Step();
  const auto upper = leg->boundTransforms[0], lower = leg->boundTransforms[1];
  // The angle is signed about the lower bone's own right, so a knee that folds over to the other
  // side changes its sign.
  const auto bend = [&] {
    return Vector3::SignedAngle(upper->Forward(), lower->Forward(), lower->Right());
  };
  const float before = bend();
  // A target at 1.9 of 2 leaves acos(0.95) = 18 degrees at either end, a bend of about 36. Without
  // a clear bend the sign compared below would mean little.
  ASSERT_GT(std::abs(before), 30);
  leg->BuildRagdoll();
  leg->SetEnabled(false);
  // The upper bone is held still, so that the bend changes by the turning of the lower one alone.
  upper->GetComponent<Rigidbody>()->SetKinematic(true);
  const auto body = lower->GetComponent<Rigidbody>();
  for (const float way : {-1.f, 1.f}) {
    for (int step = 0; step < 60; ++step) {
      // Set anew before each step, 6 radians a second for a second would carry the bone far past
      // straight. Just the limit of the hinge can hold it back, and it is tried both ways.
      body->SetAngularVelocity(lower->Right() * (way * 6));
      world.Step();
    }
    EXPECT_GT(bend() * Mathf::Sign(before), 2) << way;
  }
}

}  // namespace
}  // namespace halvorn

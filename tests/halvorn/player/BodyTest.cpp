/*
 * Checks the body that the player sees when he looks down at himself: how its feet follow his
 * view, which steps it animates, and how it falls and gets up. The tests drive the camera, the
 * input actions and the damage handler, step the world, and compare the limbs, found by name, with
 * the camera's place. In the tests of dying the camera matters as much as the body, since it has
 * to go down with it without a leap.
 */
#include "engine/animation/Animator.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponBase.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponShooter.h"
#include "halvorn/player/body/ClimbingBodyAnimator.h"
#include "halvorn/util/objects/FrameworkUtility.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// What the player sees of himself.
class OwnBody : public Arena {
 protected:
  Ref<Transform> Limb(std::string_view name) {
    return FrameworkUtility::FindChildByName(body->transform, name);
  }
  void Look(float pitch, float yaw) {
    player->cameraRig->SnapRotation({pitch, yaw});
    world.Step();
  }
  // Negative while the body lags behind a turn to the right: with the view at 60 degrees and the
  // feet at 0 it is -60.
  float Aside() {  // of the feet, from where he looks
    return Mathf::DeltaAngle(player->cameraRig->Yaw(), body->transform->EulerAngles().y);
  }

  // The base class is constructed first, so player can be used here already.
  Ref<ClimbingBodyAnimator> body = player->GetComponentInChildren<ClimbingBodyAnimator>();
};

TEST_F(OwnBody, StandsBelowHisEyeWhenHeLooksDown) {
  const auto head = Limb("Head");
  for (const float pitch : {-40.f, 0.f, 30.f, 85.f}) {
    Look(pitch, 20);
    world.Run(0.5f);
    EXPECT_LT(Vector3::Distance(head->Position(), player->cameraRig->transform->Position()), 0.15f);
    // The head is where his eye is. It casts a shadow but is not drawn, or it would fill his view.
    EXPECT_EQ(head->GetComponent<Renderer>()->shadowCastingMode, ShadowCastingMode::ShadowsOnly);
  }
  EXPECT_NEAR(Limb("Foot")->Position().y, 0.08f, 0.06f);
}

TEST_F(OwnBody, TurnsItsFeetWhenItMust) {
  Look(0, 60);
  world.Run(1);
  EXPECT_NEAR(Aside(), -60, 1);
  Look(0, 150);
  // The feet stayed at 0 during the turn to 60, so at 150 they would be 150 degrees behind. They
  // are dragged along at once to within 91, then step on to less than 81, and walking aligns them
  // fully.
  EXPECT_LE(std::abs(Aside()), 91);
  world.Run(1);
  EXPECT_LT(std::abs(Aside()), 81);
  Walk(1);
  EXPECT_NEAR(Aside(), 0, 3);
}

TEST_F(OwnBody, EndsItsStepsWhereverTheyLead) {
  const auto animator = body->GetComponentInChildren<Animator>();
  for (const std::string_view way : {"MoveX", "MoveY"})
    for (const float side : {1.f, -1.f}) {
      InputEvents::SetAction(way, side);
      world.Run(1);
      EXPECT_FALSE(animator->GetCurrentState().IsName("Stand")) << way << side;
      InputEvents::SetAction(way, 0);
      world.Run(0.7f);
      EXPECT_TRUE(animator->GetCurrentState().IsName("Stand")) << way << side;
    }
}

/// How far its steps lean to the side it turns to.
TEST_F(OwnBody, StepsRoundAlikeAtAnyRate) {
  const auto animator = body->GetComponentInChildren<Animator>();
  std::vector<float> turns;
  float yaw = 0;
  for (const float rate : {60.f, 30.f, 144.f}) {
    float sum = 0;
    for (float time = 0; time < 9; time += 1 / rate) {
      player->cameraRig->SnapRotation({0, yaw += 100 / rate});
      world.Step(1 / rate);
      // Dividing by the rate weighs each frame by its length, which makes the sums comparable: all
      // cover the last six of nine seconds at 100 degrees a second. The first three give the lean
      // time to build up.
      if (time > 3) sum += animator->GetFloat("Turn") / rate;
    }
    turns.push_back(sum);
  }
  EXPECT_GT(turns[0], 0.1f);
  EXPECT_NEAR(turns[1], turns[0], 0.2f * turns[0]);
  EXPECT_NEAR(turns[2], turns[0], 0.2f * turns[0]);
}

/// In short frames and in slow time as well.
TEST_F(OwnBody, StepsAside) {
  const auto animator = body->GetComponentInChildren<Animator>();
  for (const auto& [rate, pace] : {std::pair(60.f, 1.f), {240.f, 1.f}, {60.f, 0.2f}}) {
    Time::timeScale = pace;
    InputEvents::SetAction("MoveX");
    // At a pace of 0.2 this takes five seconds of frames, which make one second of game time.
    for (float time = 0; time < 1 / pace; time += 1 / rate) world.Step(1 / rate);
    EXPECT_TRUE(animator->GetCurrentState().IsName("Aside")) << rate << " at " << pace;
    InputEvents::SetAction("MoveX", 0);
    world.Run(1 / pace);
  }
}

/// Strikes him down within a step that has moved him already, as most shots do.
class DeadlyBlow : public Behaviour {
  // Runs among the physics steps, after the frame has begun, and removes itself so that it strikes
  // once.
  void FixedUpdate() override {
    PlayerCharacter::Instance()->damageHandler->Die();
    Destroy(this);
  }
  TYPE(DeadlyBlow, Behaviour)
};
DESCRIBE(DeadlyBlow)

/// On stairs his eye takes longer than his feet.
TEST_F(OwnBody, KeepsItsEyeWhereItWasAsItDies) {
  // Each step is 0.3 m high and 0.4 m deep: the tops rise from 0.15 m to 5.85 m, and all the boxes
  // reach below the floor.
  for (int step = 0; step < 20; ++step)
    Box({0, 0.15f * step, 5 + 0.4f * step}, {4, 0.3f * step + 0.3f, 0.4f});
  InputEvents::SetAction("MoveY");
  world.Run(1.5f);
  ASSERT_GT(Position().y, 1);
  const auto& eye = player->cameraRig->transform;
  // The first pass shows that an ordinary frame on the stairs keeps within 0.2 m; the second holds
  // the frame of his death to the same limit.
  for (const bool dies : {false, true}) {
    const Vector3 place = eye->Position();
    if (dies) GameObject::Create()->AddComponent<DeadlyBlow>();
    world.Step();
    EXPECT_LT(Vector3::Distance(eye->Position(), place), 0.2f) << dies;
  }
  for (int frame = 0; frame < 120; ++frame) {
    world.Step();
    EXPECT_FALSE(Physics::CheckSphere(eye->Position(), 0.05f, FirstPersonMotor::kCollisionMask))
        << "it lies on the stairs, not in them; frame " << frame;
  }
}

/// It hits the floor hard.
TEST_F(OwnBody, SeesNoFloorFromBelowWhenItFallsOffAnEdge) {
  // The top is at 10 m and the edge at z = 0.4, so he stands close enough to it to topple over.
  Box({0, 5, -3}, {8, 10, 6.8f});
  player->motor->SetPosition({0, 10.1f, 0});
  world.Run(0.2f);
  player->damageHandler->Die();
  float lowest = 10;
  for (int frame = 0; frame < 200; ++frame) {
    world.Step();
    lowest = std::min(lowest, player->cameraRig->transform->Position().y);
  }
  EXPECT_GT(lowest, 0.05f);
  // Proves that he did go over the edge; otherwise the check above would pass on the roof.
  EXPECT_LT(lowest, 0.5f);
}

TEST_F(OwnBody, FallsNoFasterOnALiftThatRises) {
  const auto lift = world.Spawn("devices/lift")->transform->Find("Disc");
  player->motor->SetPosition({0, 0.6f, 0.8f});
  world.Run(3);
  ASSERT_GT(lift->Position().y, 5);
  player->damageHandler->Die();
  world.Run(0.2f);
  // His eye is about 1.6 m above his feet, so it may lose 0.4 m in this time. A fall that left out
  // the lift's own speed would bring the disc up to it sooner.
  EXPECT_GT(player->cameraRig->transform->Position().y - lift->Position().y, 1.2f);
}

TEST_F(OwnBody, FallsOnWhereItRan) {
  const auto& eye = player->cameraRig->transform;
  const auto hips = Limb("Hips");
  const auto seen = [&] {  // from his eye
    const Matrix4x4 back = hips->GetComponent<SmoothMotion>()->Back();
    return back.MultiplyPoint3x4(hips->Position()) - eye->Position();
  };
  for (const int rate : {60, 144}) {
    player->motor->SetPosition({0, 0.1f, 0});
    world.Run(0.5f);
    InputEvents::SetAction("MoveY");
    world.Run(1);
    player->damageHandler->Die();
    InputEvents::SetAction("MoveY", 0);
    for (int frame = 0; frame < 0.3f * rate; ++frame) {
      const Vector3 place = eye->Position(), below = seen();
      const Quaternion look = eye->Rotation();
      world.Step(1.f / rate);
      // Times the rate, a way per frame becomes metres a second, so one limit serves both rates: 7
      // is 0.12 m in a frame at 60 and 0.05 m at 144.
      EXPECT_LT(Vector3::Distance(seen(), below) * rate, 7) << rate << ", " << frame;
      // Between 3 and 11 metres a second: he neither stops dead where he is hit nor leaps ahead.
      EXPECT_NEAR(Vector3::Distance(eye->Position(), place) * rate, 7, 4) << rate << ", " << frame;
      EXPECT_LT(Quaternion::Angle(eye->Rotation(), look) * rate, 250) << rate << ", " << frame;
    }
    // Alive again for the next rate.
    player->damageHandler->ResetHealth();
  }
}

TEST_F(OwnBody, FallsLimpAndStandsUpAsItWas) {
  const auto chest = Limb("Chest");
  // In the space of its parent, so that it can be compared later although he has run on and fallen
  // elsewhere.
  const Vector3 standing = chest->LocalPosition();
  InputEvents::SetAction("MoveY");
  world.Run(0.5f);
  player->damageHandler->Die();
  InputEvents::SetAction("MoveY", 0);
  world.Run(2);
  EXPECT_LT(chest->Position().y, 0.6f);
  EXPECT_GT(chest->Position().y, 0);
  EXPECT_LT(Vector3::Distance(Limb("Head")->Position(), player->cameraRig->transform->Position()),
            0.01f);
  EXPECT_FALSE(player->GetEquipSlot(0)->weaponRig->WeaponModel()->IsViewModelVisible());

  player->damageHandler->ResetHealth();
  world.Run(1);
  EXPECT_LT(Vector3::Distance(chest->LocalPosition(), standing), 0.02f);
  EXPECT_GT(player->cameraRig->transform->Position().y, 1.5f);
  EXPECT_TRUE(player->GetEquipSlot(0)->weaponRig->WeaponModel()->IsViewModelVisible());
  const float before = Position().z;
  Walk(0.5f);
  EXPECT_GT(Position().z, before + 1);
}

}  // namespace
}  // namespace halvorn

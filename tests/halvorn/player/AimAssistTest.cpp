/*
 * Checks how the player's ScreenTargetSelector picks a target and bends look input towards it.
 * Several tests place bodies with colliders in the Arena, point the view with Aim(), call
 * UpdateTarget() and then read Target() or pass a stick movement through ModifyLookInput(). After
 * a change of scene they call UpdateTarget() again before they look. The others step the whole
 * world with a simulated pad or mouse and measure how far the camera really turned.
 */
#include "engine/input/InputKit.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/level/rooms/RoomArea.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/eye/ScreenTargetSelector.h"
#include "halvorn/util/objects/FrameworkUtility.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class AimAssist : public Arena {};

TEST_F(AimAssist, DrawsTheViewToWhatItIsOn) {
  const auto help = player->GetComponentInChildren<ScreenTargetSelector>();
  ASSERT_TRUE(help);
  const auto machine = world.Create("Machine", {0.5f, -0.05f, 12});  // the floor hides its feet
  machine->layer = Layer::Actor;
  // The box's middle lies at -0.05 + 1.65 = 1.6 m, the height aimed at, and it reaches from x =
  // -0.5 to 1.5. The aim at x = 0 therefore hits it 0.5 m left of its middle, which gives the pull
  // a known direction.
  const auto trunk = machine->AddComponent<BoxCollider>();
  trunk->SetCenter({0, 1.65f, 0});
  trunk->SetSize({2, 2, 2});
  const auto body = machine->AddComponent<StunnableBody>();
  body->kind = BodyKind::Machine;
  Aim({0, 1.6f, 12});
  help->UpdateTarget();
  ASSERT_EQ(help->Target(), machine->transform);
  // Without input the result is the pull alone. No step of the world comes between these calls, so
  // they all start from the same aim.
  EXPECT_GT(help->ModifyLookInput({}).x, 0) << "to its middle, on the right";
  EXPECT_LT(help->ModifyLookInput({2, 0}).x, 2) << "slower on the way over it";
  EXPECT_GT(help->ModifyLookInput({-2, 0}).x, -2) << "and until it has left it";
  // At least 0.04 of a turn of 0.1 must survive against the pull, or a careful player could not
  // leave the target.
  EXPECT_LT(help->ModifyLookInput({-0.1f, 0}).x, -0.04f) << "which the gentlest turn does, too";

  const auto other = world.Create<RoomArea>();
  // The machine is not in this room's list of bodies, and the player's place stays as it was.
  // Choosing by the bodies of the current room would lose the machine here.
  other->bodies = {player->body};
  player->currentArea = other;
  help->UpdateTarget();
  EXPECT_EQ(help->Target(), machine->transform) << "through an open door, too";

  const auto collider = machine->GetComponent<Collider>();
  collider->SetEnabled(false);
  help->UpdateTarget();
  EXPECT_FALSE(help->Target()) << "nothing holds the view where nothing can be hit,";
  collider->SetEnabled(true);

  const auto wall = Box({0, 2, 8}, {4, 4, 0.1f});
  for (const Layer::Number layer : {Layer::Solid, Layer::Platform}) {
    wall->gameObject->layer = layer;
    help->UpdateTarget();
    EXPECT_FALSE(help->Target()) << "nor behind a wall or a balloon";
  }
}

TEST_F(AimAssist, StaysOnTheOneOpenEyeAmongShutOnes) {
  const auto help = player->GetComponentInChildren<ScreenTargetSelector>();
  const auto machine = world.Create("Machine", {0, 1.6f, 20});
  machine->AddComponent<StunnableBody>()->kind = BodyKind::GreatMachine;
  const auto eye = [&](float x) {
    const auto object = world.Create("Eye", {x, 1.6f, 20});
    object->transform->SetParent(machine->transform);
    object->AddComponent<BoxCollider>()->SetSize({4, 4, 4});
    return object->AddComponent<DamageableBody>();
  };
  // Boxes 4 m wide cover x from -2 to 2 and from -0.5 to 3.5, so the aim at 0.5 lies in both, 0.5
  // m from the first middle and 1 m from the second. The nearer one wins while both are open and
  // again when both are shut; in between, the open one does.
  const auto shut = eye(0), open = eye(1.5f);
  Aim({0.5f, 1.6f, 20});
  for (const bool isShut : {false, true}) {
    shut->invulnerable = isShut;
    help->UpdateTarget();
    EXPECT_EQ(help->Target(), (isShut ? open : shut)->transform);
  }
  open->invulnerable = true;
  help->UpdateTarget();
  EXPECT_EQ(help->Target(), shut->transform) << "it will open";
}

TEST_F(AimAssist, HelpsToHitTheBoltsOfALockBeforeTheLock) {
  const auto help = player->GetComponentInChildren<ScreenTargetSelector>();
  const auto lock = world.Spawn("props/lock", {0, 0, 12});
  const auto seen = [&](float x) {
    Aim({x, 2.3f, 12});
    help->UpdateTarget();
    return help->Target() ? help->Target()->Name() : "";
  };
  EXPECT_EQ(seen(1.8f), "Right bolt");
  EXPECT_EQ(seen(0.5f), "") << "nothing hurts it yet";
  // The aim at 0.5 is the same before and after this damage, so the state of the lock alone makes
  // the difference. The step lets the lock respond.
  lock->transform->Find("Right bolt")->GetComponent<DamageableBody>()->TakeDamage(100);
  world.Step();
  EXPECT_EQ(seen(0.5f), "Body");
}

TEST_F(AimAssist, IsThereForWhoeverPractises) {
  const auto help = player->GetComponentInChildren<ScreenTargetSelector>();
  for (const auto& [thing, isTarget] : {std::pair("range/dome", true),
                                        {"range/dart", true},
                                        {"range/dummy", true},
                                        {"gadgets/devices/cuckoo", false}}) {
    const auto object = world.Spawn(thing, {0, 0, 10});
    world.Step();
    Aim(object->GetComponentInChildren<Collider>()->WorldBounds().center);
    help->UpdateTarget();
    EXPECT_EQ(bool(help->Target()), isTarget) << thing;
    // Gone at once, because the next thing appears in the same place.
    Object::DestroyImmediate(object);
  }
}

TEST_F(AimAssist, ReachesAsFarAsMarksmenDo) {
  const auto marksman = world.Spawn("enemies/marksman/marksman", {0, 0, 85});
  Aim(marksman->GetComponentInChildren<Collider>()->WorldBounds().center);
  const auto help = player->GetComponentInChildren<ScreenTargetSelector>();
  help->UpdateTarget();
  EXPECT_EQ(help->Target(), marksman->transform);
}

TEST_F(AimAssist, RestsOnWhatLooksSmall) {
  world.Create<SaveManager>()->options.optionValueA = 100;
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  InputEvents::Set(pad, InputElement::Find(ControllerKind::Joystick, "X")->id, 1);
  const auto machine = world.Create("Machine", {0, 1.6f, 40});
  machine->layer = Layer::Actor;
  machine->AddComponent<BoxCollider>();
  machine->AddComponent<StunnableBody>()->kind = BodyKind::Machine;
  // 0.3 m aside at a distance of 40 m is atan(0.3 / 40) = 0.43 degrees, the whole way the view has
  // to go.
  Aim({0.3f, 1.6f, 40});
  const auto yaw = [&] { return player->cameraRig->transform->EulerAngles().y; };
  float way = 0;
  for (int i = 0; i < 60; ++i) {
    const float before = yaw();
    world.Step(1 / 30.f);
    // Sums sizes, so swinging past the middle and back would add up beyond 0.43. DeltaAngle counts
    // a step from 0.1 to 359.9 degrees as 0.2, not as nearly 360.
    way += std::fabs(Mathf::DeltaAngle(before, yaw()));
  }
  EXPECT_NEAR(way, 0.43f, 0.05f) << "degrees to its middle, and no more";
}

TEST_F(AimAssist, HoldsTheViewLessForWhoeverWantsLessOfIt) {
  GameOptions& options = world.Create<SaveManager>()->options;
  const auto help = player->GetComponentInChildren<ScreenTargetSelector>();
  const auto marksman = world.Spawn("enemies/marksman/marksman", {0, 0, 20});
  Aim(marksman->GetComponentInChildren<Collider>()->WorldBounds().center);
  help->UpdateTarget();
  // The results fit 1 - strength / 100 with a floor at 0.5: 10 leaves 0.9 of the turn, 50 leaves
  // 0.5, and 100 still leaves 0.5.
  for (const auto& [strength, speed] : {std::pair(50, 0.5f), {10, 0.9f}, {100, 0.5f}}) {
    options.optionValueA = strength;
    EXPECT_NEAR(help->ModifyLookInput({1, 0}).x, speed, 0.05f) << strength;
  }
}

TEST_F(AimAssist, TurnsFasterAndFasterWhereNobodyIs) {
  const auto help = player->GetComponentInChildren<ScreenTargetSelector>();
  help->ResetTarget();
  // Three seconds of one full turn. The helper keeps the build-up between calls, so the last
  // frame's value is what counts: 2.5 has grown to 4.5.
  const auto turnRound = [&] {
    Vector2 turn;
    for (int i = 0; i < 180; ++i) {
      world.Step();
      turn = help->ModifyLookInput({2.5f, 0});
    }
    return turn.x;
  };
  EXPECT_NEAR(turnRound(), 4.5f, 0.1f);
  // This call ends the build-up as well, which is why the next one gets 2.5 again and turnRound()
  // must run anew before the later cases.
  EXPECT_EQ(help->ModifyLookInput({1.5f, 0}).x, 1.5f) << "only where the stick is fully over";
  EXPECT_NEAR(help->ModifyLookInput({2.5f, 0}).x, 2.5f, 0.1f);
  turnRound();
  EXPECT_NEAR(help->ModifyLookInput({-2.5f, 0}).x, -2.5f, 0.1f) << "back within one frame";
  turnRound();
  EXPECT_EQ(help->ModifyLookInput({0.1f, 2.5f}).x, 0.1f) << "or up";
}

TEST_F(AimAssist, LeavesWhatAMouseTurnsToThat) {
  FrameworkUtility::SetCursorLocked(true);
  const auto turn = [&] {
    const float before = player->cameraRig->Yaw();
    for (int i = 0; i < 60; ++i) {
      // The mouse moves for 20 frames only; the other 40 let a smoothed view come to rest before
      // it is measured.
      if (i < 20) InputEvents::MoveMouse({60, 0});
      world.Step();
    }
    return player->cameraRig->Yaw() - before;
  };
  const float byMouse = turn();
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  InputEvents::Set(pad, InputElement::Find(ControllerKind::Joystick, "D-Pad Up")->id, 1);
  EXPECT_NEAR(turn(), byMouse, 0.1f) << "a handheld that is tilted speaks as one";
  EXPECT_TRUE(InputManager::IsUsingJoystick());
}

/// The hands that hold it are never quite still.
TEST_F(AimAssist, HelpsAStickOnAHandheldThatIsTiltedToo) {
  FrameworkUtility::SetCursorLocked(true);
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  const int stick = InputElement::Find(ControllerKind::Joystick, "Right Stick X")->id;
  // The tilt changes its sign from frame to frame, so over 120 frames it adds up to nothing, and
  // the stick alone should decide how far he turns. The pause at the end brings the view to rest:
  // C++ leaves open which of the two calls below runs first.
  const auto turn = [&](float tilt) {
    InputEvents::Set(pad, stick, 1);
    float way = 0;
    for (int i = 0; i < 120; ++i) {
      const float before = player->cameraRig->Yaw();
      InputEvents::MoveMouse({i % 2 ? tilt : -tilt, 0});
      world.Step();
      way += Mathf::DeltaAngle(before, player->cameraRig->Yaw());
    }
    InputEvents::Set(pad, stick, 0);
    world.Run(0.5f);
    return way;
  };
  EXPECT_NEAR(turn(4), turn(0), 5);
}

TEST_F(AimAssist, HardlyHoldsBackWhoeverTurnsRoundInACrowd) {
  GameOptions& options = world.Create<SaveManager>()->options;
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  const int stick = InputElement::Find(ControllerKind::Joystick, "Right Stick X")->id;
  for (int i = 0; i < 12; ++i) {
    const auto machine =
        world.Create("Machine", Quaternion::Euler(0, 15 + 30.f * i, 0) * Vector3(0, 1.6f, 9));
    machine->layer = Layer::Actor;
    machine->AddComponent<BoxCollider>();
    machine->AddComponent<StunnableBody>()->kind = BodyKind::Machine;
  }
  const auto secondsOfTurn = [&](bool isHelped) {
    options.optionToggleB = isHelped;
    Aim({0, 1.6f, 9});
    InputEvents::Set(pad, stick, 1);
    int frames = 0;
    // The limit of 300 frames makes a view that is stuck fail the test after five seconds instead
    // of hanging it.
    for (float way = 0; way < 180 && frames < 300; ++frames) {
      const float before = player->cameraRig->EulerAngles().y;
      world.Step();
      way += Mathf::DeltaAngle(before, player->cameraRig->EulerAngles().y);
    }
    InputEvents::Set(pad, stick, 0);
    world.Run(0.3f);
    return frames / 60.f;
  };
  const float alone = secondsOfTurn(false);
  EXPECT_NEAR(alone, 1, 0.1f);
  // If the turn takes 1 s alone, all six machines together may cost 0.22 s, or about two frames
  // each.
  EXPECT_LT(secondsOfTurn(true), alone * 1.22f);
}

}  // namespace
}  // namespace halvorn

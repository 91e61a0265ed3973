/*
 * Feeds mouse and stick input into a simulated world frame by frame and measures by what angle the
 * view turns. Most tests read the yaw, run some frames and compare with Mathf::DeltaAngle, which
 * takes the shorter way round, so a turn past 360 does no harm. Others shake the view, pause it,
 * or lead it to a target. Input and time scale last until they are changed, so the order of the
 * steps within a test matters.
 */
#include <cmath>

#include "engine/input/InputKit.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/objects/FrameworkUtility.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// How hands turn the view.
class Look : public Arena {
 protected:
  Look() { FrameworkUtility::SetCursorLocked(true); }
  float Yaw() { return player->cameraRig->EulerAngles().y; }
};

TEST_F(Look, AStickTurnsItAsFastAtAnyFrameRate) {
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  const int stick = InputElement::Find(ControllerKind::Joystick, "Right Stick X")->id;
  for (const float tilt : {0.2f, 0.7f})  // finer near the middle
    for (const int rate : {30, 60, 144, 240}) {
      // The stick has to take over from a mouse that was used last.
      InputEvents::MoveMouse({1, 0});  // was in his hand before
      InputEvents::Set(pad, stick, tilt);
      // A quarter of a second lets the turn reach its speed before half a second is measured. Full
      // speed here is 150 degrees a second, so 0.2 gives 75 * 0.2^1.5, about 6.7 degrees, and 0.7
      // about 43.9.
      for (int frame = 0; frame < rate / 4; ++frame) world.Step(1.f / rate);
      const float before = Yaw();
      for (int frame = 0; frame < rate / 2; ++frame) world.Step(1.f / rate);
      EXPECT_NEAR(Mathf::DeltaAngle(before, Yaw()), 75 * std::pow(tilt, 1.5f), 1)
          << rate << " frames a second";
    }
}

TEST_F(Look, GoesWhereAStickPointsAndAsFastToAnySide) {
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  const auto turn = [&](Vector2 tilt) {
    InputEvents::Set(pad, InputElement::Find(ControllerKind::Joystick, "Right Stick X")->id,
                     tilt.x);
    InputEvents::Set(pad, InputElement::Find(ControllerKind::Joystick, "Right Stick Y")->id,
                     tilt.y);
    world.Run(0.2f);
    const Vector3 before = player->cameraRig->EulerAngles();
    world.Run(0.5f);
    const Vector3 after = player->cameraRig->EulerAngles();
    // Pitch grows downwards, so it is subtracted the other way round to make up positive.
    return Vector2(Mathf::DeltaAngle(before.y, after.y), Mathf::DeltaAngle(after.x, before.x));
  };
  // Both tilts have a length of 0.5, so the slanting turn must split the same speed into 0.8 and
  // 0.6. A curve applied to each axis by itself would bend the direction.
  const Vector2 aside = turn({0.5f, 0}), slanting = turn({0.4f, 0.3f});
  EXPECT_NEAR(slanting.x, aside.x * 0.8f, 0.5f);
  EXPECT_NEAR(slanting.y, aside.x * 0.6f, 0.5f);
}

TEST_F(Look, TheMouseTurnsItInTheSameFrame) {
  const float before = Yaw();
  InputEvents::MoveMouse({100, 0});
  world.Step();
  const float atOnce = Mathf::DeltaAngle(before, Yaw());
  world.Run(0.5f);
  // Some smoothing may follow, but at least four fifths of the turn must come at once.
  EXPECT_GT(atOnce, 0.8f * Mathf::DeltaAngle(before, Yaw()));
}

/// A flick that ended in a slow frame went up to a tenth too far or not far enough.
TEST_F(Look, TurnsAsFarHoweverUnevenTheFramesAre) {
  for (const float last : {1 / 200.f, 1 / 60.f, 0.1f}) {
    const float before = Yaw();
    // Three moves of 100 make 30 degrees, whether the last frame takes 5 ms or 100.
    for (const float delta : {1 / 60.f, 1 / 60.f, last}) {
      InputEvents::MoveMouse({100, 0});
      world.Step(delta);
    }
    world.Run(0.5f);
    EXPECT_NEAR(Mathf::DeltaAngle(before, Yaw()), 30, 0.1f) << last;
  }
}

TEST_F(Look, GoesOnFromWhereItWasWhenAPageCloses) {
  for (int frame = 0; frame < 10; ++frame) {
    InputEvents::MoveMouse({60, 0});
    world.Step(1 / 144.f);
  }
  // Read while the last moves may still be smoothed; none of that rest may come through after the
  // pause.
  const float before = Yaw();
  player->hub->Paused.Set(true);
  world.Run(0.2f);
  player->hub->Paused.Set(false);
  world.Run(0.2f);
  EXPECT_NEAR(Mathf::DeltaAngle(before, Yaw()), 0, 0.1f);
}

TEST_F(Look, GoesOnFromWhereAFloorHasTurnedIt) {
  for (const float turned : {800.f, -1300.f}) {
    // More than a full turn: 800 is the same as 80, and -1300 the same as 140. Ten units of mouse
    // must add one degree and not unwind the rest.
    player->hub->Rotation.Set({0, turned});
    world.Step();
    const float before = Yaw();
    InputEvents::MoveMouse({10, 0});
    world.Run(0.1f);
    EXPECT_NEAR(Mathf::DeltaAngle(before, Yaw()), 1, 1) << turned;
  }
}

TEST_F(Look, IsShakenNoMoreByTwoBlowsThanByOne) {
  const auto dip = [&](int blows) {
    world.Run(1.5f);
    const auto& eye = player->cameraRig->transform;
    const float rest = eye->Position().y;
    // All blows fall before the next frame, so they would add up if nothing held them back.
    for (int i = 0; i < blows; ++i) player->hub->SmallShake.Send(0.03f);
    float lowest = rest;
    for (int frame = 0; frame < 30; ++frame) {
      world.Step();
      lowest = std::min(lowest, eye->Position().y);
    }
    return rest - lowest;
  };
  const float once = dip(1);
  EXPECT_NEAR(once, 0.18f, 0.1f);
  EXPECT_NEAR(dip(3), once, 0.01f);
  PauseController::Instance()->SetNormalTimeScale(0.2f);
  EXPECT_NEAR(dip(1), once, 0.01f) << "nor more in slow motion";
}

TEST_F(Look, IsTurnedToSomethingUnlessHeLooksElsewhere) {
  const auto thing = world.Create("Thing", {20, 1.5f, 0});
  player->cameraRig->LookAt(thing, 0.8f, 0);
  world.Run(1);
  EXPECT_NEAR(Yaw(), 90, 2);
  player->cameraRig->SnapRotation({0, 0});
  player->cameraRig->LookAt(thing, 0.8f, 0);
  for (int frame = 0; frame < 60; ++frame) {
    InputEvents::MoveMouse({-20, 0});
    world.Step();
  }
  // The target lies to the right, so a yaw to the left shows that his hand has won.
  EXPECT_LT(Mathf::DeltaAngle(0, Yaw()), -20);
}

TEST_F(Look, AStickThatIsHeldOverTurnsItAsFastAsIsSet) {
  world.Create<SaveFiles>();
  GameOptions& options = world.Create<SaveManager>()->options;
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  const int stick = InputElement::Find(ControllerKind::Joystick, "Right Stick X")->id;
  const auto speed = [&](float sensitivity) {
    options.lookSensitivity = sensitivity;
    // The stick goes back to the middle first, so that both measurements start from rest and their
    // order doesn't matter; 1.5 seconds then bring it to full speed.
    InputEvents::Set(pad, stick, 0);
    world.Run(0.2f);
    InputEvents::Set(pad, stick, 1);
    world.Run(1.5f);
    const float before = Yaw();
    world.Run(0.2f);
    return Mathf::DeltaAngle(before, Yaw());
  };
  EXPECT_NEAR(speed(0.1f), speed(1) / 10, 0.5f);
}

TEST_F(Look, HandsTurnItAsFastInSlowMotion) {
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  const int stick = InputElement::Find(ControllerKind::Joystick, "Right Stick X")->id;
  const auto turn = [&](float scale, float tilt) {
    PauseController::Instance()->SetNormalTimeScale(scale);
    InputEvents::Set(pad, stick, tilt);
    world.Step();
    const float before = Yaw();
    for (int frame = 0; frame < 30; ++frame) {
      // A tilt of 0 stands for the mouse here, so one function measures both kinds of input.
      if (tilt == 0) InputEvents::MoveMouse({10, 0});
      world.Step();
    }
    InputEvents::Set(pad, stick, 0);
    // Lets the rest of the turn run out, so that smoothing which takes longer in slow motion isn't
    // cut off.
    for (int frame = 0; frame < 30; ++frame) world.Step();
    return Mathf::DeltaAngle(before, Yaw());
  };
  for (const float tilt : {0.f, 0.6f}) {
    const float usual = turn(1, tilt);
    EXPECT_GT(usual, 5);
    EXPECT_NEAR(turn(0.2f, tilt), usual, usual * 0.05f);
  }
}

TEST_F(Look, AStickTurnsItFasterAlsoWithoutAimAssist) {
  world.Create<SaveFiles>();
  world.Create<SaveManager>()->options.optionToggleB = false;
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  InputEvents::Set(pad, InputElement::Find(ControllerKind::Joystick, "Right Stick X")->id, 1);
  const auto turn = [&] {
    const float before = Yaw();
    world.Run(0.1f);
    return Mathf::DeltaAngle(before, Yaw());
  };
  world.Run(0.1f);
  const float first = turn();
  world.Run(1.5f);
  // The speed grows while the stick is held over; the first window opens after 0.1 seconds, the
  // second well after the rise.
  EXPECT_GT(turn(), 1.5f * first);
}

}  // namespace
}  // namespace halvorn

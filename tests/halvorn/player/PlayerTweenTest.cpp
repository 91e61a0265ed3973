/*
 * Runs two coroutines on one player at the same time, one that carries his body to a target and
 * one that turns his view, and checks that both arrive. The target moves halfway through, so the
 * position tween has to follow a live transform.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {
namespace {

TEST(PlayerTweens, CarryAndTurnThePlayer) {
  World world;
  world.Create<InputManager>();
  const auto player = world.Spawn("player/player", {0, 50, 0})->GetComponent<PlayerCharacter>();
  const auto target = world.Create("Target", {10, 50, 0});
  world.Step();
  player->StartCoroutine(
      TweenUtility::PositionRoutine(player, target->transform, false, 1, {}, Easing::Linear));
  player->StartCoroutine(TweenUtility::RotateSlerpRoutine(player, Quaternion::Euler(-30, 90, 0),
                                                          false, 1, Easing::InOutCubic));
  world.Run(0.5f);
  // Linear easing over 10 units in one second puts him near x = 5 after half of it.
  EXPECT_NEAR(player->hub->Position.Get().x, 5, 1);
  target->transform->SetPosition({4, 50, 8});
  for (int frame = 0; frame < 40; ++frame) {
    world.Step();
    // Leaves at the first frame that is near enough, within 40 tries.
    if (Vector3::Distance(player->hub->Position.Get(), {4, 50, 8}) < 0.2f) break;
  }
  EXPECT_LT(Vector3::Distance(player->hub->Position.Get(), {4, 50, 8}), 0.2f);
  world.Run(0.1f);
  EXPECT_NEAR(player->cameraRig->Pitch(), -30, 0.5f);
  EXPECT_NEAR(player->cameraRig->Yaw(), 90, 0.5f);
}

}  // namespace
}  // namespace halvorn

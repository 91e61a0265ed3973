/*
 * Plays the "hall" scene headlong, first with scripted input and then with random input. The
 * scripted walk runs twice in separate worlds and must end in the same place, which guards the
 * simulation's repeatability. The random walk checks in each frame how far the eye moves and that
 * it stays out of solid things. Both also fail on log lines above the Info level.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputScript.h"
#include "engine/physics/Physics.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/start/PauseController.h"

namespace halvorn {
namespace {

// Builds a world of its own on each call, so a second walk starts from nothing that the first left
// behind.
Vector3 WalkThroughTheHall() {
  World world;
  LogCapture log;
  SceneManager::LoadSceneNow("hall");
  InputScript::Load(Application::dataPath() + "/scripts/walk.input").Play();
  // A fixed step makes two walks comparable; 900 of them are about 15 seconds.
  for (int frame = 0; frame < 900; ++frame) world.Step(0.0167f);
  for (const auto& line : log.Lines())
    if (line.level != LogLevel::Info) ADD_FAILURE() << line.text;
  return PlayerCharacter::Instance()->transform->Position();
}

TEST(Walk, EndsInTheChamberTheSameWayEveryTime) {
  const Vector3 end = WalkThroughTheHall();
  EXPECT_LT(Vector3::Distance(end, {20, 7.18f, 67.5f}), 1.5f);
  EXPECT_TRUE(ExactlyEqual()(WalkThroughTheHall(), end));
}

/// Any keys, a mouse that swings about, frames of any length and slow motion now and then.
TEST(Walk, IsSteadyForClumsyHandsToo) {
  World world;
  LogCapture log;
  SceneManager::LoadSceneNow("hall");
  world.Run(0.5f);
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  // The fixed seed repeats the same keys and frame lengths, so a frame number printed by a failure
  // can be reached again.
  RandomStream random(7);
  Vector2 turn;
  // Far enough below zero that the limits hold from frame 0, as 0 > -100 + 10.
  int lastClimb = -100;
  for (int frame = 0; frame < 10000; ++frame) {
    for (const KeyCode key : {KeyCode::W, KeyCode::A, KeyCode::S, KeyCode::D, KeyCode::Space})
      if (random.value() < 0.03f)
        random.value() < (key == KeyCode::W ? 0.9f : 0.4f) ? InputEvents::Press(key)
                                                           : InputEvents::Release(key);
    if (random.value() < 0.05f) turn = {random.Range(-80.f, 80.f), random.Range(-20.f, 20.f)};
    InputEvents::MoveMouse(turn);
    if (random.value() < 0.01f)
      PauseController::Instance()->SetNormalTimeScale(random.Range(0.1f, 1.f));

    const Vector3 before = player.cameraRig->transform->Position();
    world.Step(random.Range(0.004f, 0.04f));
    const Vector3 eye = player.cameraRig->transform->Position(), way = eye - before;
    const Vector3 ahead = eye - player.motor->SmoothPosition();
    const float lean = std::max(0.f, player.cameraRig->Pitch()) * 0.002f;  // when he looks down
    // A climb takes him on faster, and close to a wall that keeps the eye off.
    if (player.jumpAbility->Climbing()) lastClimb = frame;
    // Limits rest during a climb and for ten frames after it: with a climb last seen in frame 50,
    // they apply again from 61.
    if (frame > lastClimb + 10) {
      ASSERT_LT(Vector2(way.x, way.z).Magnitude(), 9 * Time::deltaTime + 0.12f) << frame;
      ASSERT_LT(way.y, 11 * Time::deltaTime + 0.15f) << frame;
      ASSERT_LT(Vector2(ahead.x, ahead.z).Magnitude(), 0.11f + lean) << frame;
    }
    // Stands outside the branch because the eye must keep clear of walls in a climb, too.
    ASSERT_FALSE(Physics::CheckSphere(eye, 0.08f, FirstPersonMotor::kCollisionMask)) << frame;
  }
  for (const auto& line : log.Lines())
    if (line.level != LogLevel::Info) ADD_FAILURE() << line.text;
}

}  // namespace
}  // namespace halvorn

#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string_view>

#include "engine/World.h"
#include "engine/input/InputEvents.h"
#include "engine/physics/Collider.h"
#include "halvorn/Layers.h"
#include "halvorn/core/LayerUtility.h"
#include "halvorn/platform/input/ActionInputReader.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

/// A player on a wide floor, looking along z, in a level that goes on; a test puts the rest there.
///
///   class Rifle : public Arena {};
///
///   TEST_F(Rifle, HitsWhatItIsAimedAt) {
///     auto crate = Box({0, 1, 20}, {1, 2, 1});
///     Aim(crate->transform->Position());
///     Fire(0.1f);
///     ...
class Arena : public testing::Test {
 protected:
  Arena() {
    LayerUtility::IgnoreLayerPairs();  // as the game does when it starts
    Box({0, -0.5f, 0}, {200, 1, 200});
    world.Create<ActionInputReader>()->gameObject->AddComponent<InputManager>();
    world.Create<PauseController>();
    world.Create<ObjectPool>();
    level = world.Create<LevelManager>();
    level->gameplayActive = level->timeRunning = true;
    player = world.Spawn("player/player")->GetComponent<PlayerCharacter>();
    world.Run(0.5f);
  }

  /// Something solid.
  Ref<BoxCollider> Box(Vector3 center, Vector3 size, Vector3 turn = {}) {
    auto object = world.Create("Box", center);
    object->layer = Layer::Solid;
    object->transform->SetEulerAngles(turn);
    auto box = object->AddComponent<BoxCollider>();
    box->SetSize(size);
    return box;
  }

  // What the player's hands do, for so many seconds.
  void Walk(float seconds) { Hold("MoveY", seconds); }
  void Fire(float seconds, std::string_view action = "Fire1") { Hold(action, seconds); }
  void Hold(std::string_view action, float seconds) {
    InputEvents::SetAction(action);
    world.Run(seconds);
    InputEvents::SetAction(action, 0);
  }
  void Aim(Vector3 point) {
    const Vector3 way = point - player->cameraRig->transform->Position();
    const Vector3 angles = Quaternion::LookRotation(way).EulerAngles();
    player->cameraRig->SnapRotation({angles.x, angles.y});
    world.Step();
  }

  Vector3 Position() { return player->transform->Position(); }
  /// How high he gets within so many seconds.
  float Highest(float seconds) {
    float highest = 0;
    for (int frame = 0; frame < seconds * 60; ++frame) {
      world.Step();
      highest = std::max(highest, Position().y);
    }
    return highest;
  }

  World world;
  Ref<LevelManager> level;
  Ref<PlayerCharacter> player;
};

}  // namespace halvorn

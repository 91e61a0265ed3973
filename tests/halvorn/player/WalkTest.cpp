#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/input/InputScript.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {
namespace {

Vector3 WalkThroughTheHall() {
  World world;
  LogCapture log;
  SceneManager::LoadSceneNow("hall");
  InputScript::Load(Application::dataPath() + "/scripts/walk.txt").Play();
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

}  // namespace
}  // namespace halvorn

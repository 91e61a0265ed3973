/*
 * Holds time at scale 0 while a scene loads and lets it run again once that scene is activated,
 * even though isLoading is still set.
 */
#include "halvorn/core/PauseController.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Time.h"
#include "halvorn/menus/SceneLoader.h"

namespace halvorn {
namespace {

TEST(PauseController, StopsTimeWhileASceneLoads) {
  World world;
  const auto pause = world.Create<PauseController>();
  const auto loader = world.Create<SceneLoader>();
  loader->isLoading = true;
  pause->Apply();
  EXPECT_EQ(Time::timeScale, 0);
  loader->sceneActivated = true;
  pause->ClearPausers();
  EXPECT_EQ(Time::timeScale, 1);
}

}  // namespace
}  // namespace halvorn

/*
 * Checks who may stop or slow the game's time, and that it goes on once nobody wants that any
 * more. Requests are kept by requester, and requesters may vanish without taking theirs back.
 * Loading scenes, loading tasks and a lost window focus hold time as well, so the end of one cause
 * must not start time while another lasts.
 */
#include "halvorn/start/PauseController.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Time.h"
#include "engine/scene/Frame.h"
#include "halvorn/core/LoadingTaskQueue.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {
namespace {

TEST(PauseController, PausesWhileAnybodyAsksForIt) {
  World world;
  const auto pause = world.Create<PauseController>();
  const auto menu = world.Create<SceneLoader>();
  const auto panel = world.Create<OverlayCaptionPanel>();
  pause->AddPauser(menu);  // without a player nothing happens
  pause->ClearPausers();

  // From here on there is a player to pause. The hub is set by hand, as this player isn't spawned
  // from the prefab.
  const auto player = world.Create<PlayerAbilityHub>()->gameObject->AddComponent<PlayerCharacter>();
  player->hub = player->GetComponent<PlayerAbilityHub>();
  pause->AddPauser(menu);
  // Asking twice counts once: a single RemovePauser takes the menu's request back.
  pause->AddPauser(menu);
  pause->AddPauser(panel);
  EXPECT_TRUE(PauseController::IsPlayerPaused());
  // A normal scale set during a pause is only remembered. It takes effect when the pause ends, as
  // the last line shows.
  pause->SetNormalTimeScale(0.5f);
  EXPECT_EQ(Time::timeScale, 1);
  pause->RemovePauser(menu);
  EXPECT_TRUE(PauseController::IsPlayerPaused());
  Object::DestroyImmediate(panel);  // without taking its request back
  // The destroyed panel no longer counts, so the menu was the last and the pause is over.
  pause->RemovePauser(menu);
  EXPECT_FALSE(PauseController::IsPlayerPaused());
  EXPECT_EQ(Time::timeScale, 0.5f);
}

TEST(PauseController, EndsAPauseWhoseCauseIsGone) {
  World world;
  const auto pause = world.Create<PauseController>();
  const auto menu = world.Create<SceneLoader>();
  world.Create<InputManager>();
  const auto player = world.Spawn("player/player")->GetComponent<PlayerCharacter>();
  pause->AddPauser(menu);
  Object::DestroyImmediate(menu->gameObject);
  // Nobody calls RemovePauser here, so the controller has to notice the loss by itself in a step.
  world.Step();
  EXPECT_FALSE(PauseController::IsPlayerPaused());

  const auto panel = world.Create<OverlayCaptionPanel>();
  pause->AddPauser(panel);
  // The player goes while the pause lasts, and taking back the request must still free the time.
  Object::DestroyImmediate(player->gameObject);
  pause->RemovePauser(panel);
  EXPECT_FALSE(TimeScaleUtility::IsPaused()) << "the next player could not move";
}

TEST(PauseController, LetsTimeGoAsSlowlyAsWhoeverWantsItSlowest) {
  World world;
  const auto pause = world.Create<PauseController>();
  const auto hourglass = world.Create<SceneLoader>();
  const auto page = world.Create<OverlayCaptionPanel>();
  // The smallest wish wins, and a requester has one wish, which a later call replaces: 0.2 and 0.5
  // give 0.2, the page's 0 gives 0, and its 1 leaves the 0.2 of the hourglass.
  pause->SlowTime(hourglass, 0.2f);
  pause->SlowTime(page, 0.5f);
  EXPECT_EQ(Time::timeScale, 0.2f);
  pause->SlowTime(page, 0);
  EXPECT_EQ(Time::timeScale, 0);
  pause->SlowTime(page, 1);
  EXPECT_EQ(Time::timeScale, 0.2f);
  Object::DestroyImmediate(hourglass->gameObject);  // without taking its wish back
  world.Step();
  EXPECT_EQ(Time::timeScale, 1);
}

TEST(PauseController, StopsTimeWhileASceneLoads) {
  World world;
  const auto pause = world.Create<PauseController>();
  const auto loader = world.Create<SceneLoader>();
  loader->isLoading = true;
  pause->Apply();
  EXPECT_EQ(Time::timeScale, 0);
  // The loader is still loading, but a scene that is ready no longer holds time.
  loader->isSceneReady = true;
  pause->ClearPausers();
  EXPECT_EQ(Time::timeScale, 1);
}

TEST(PauseController, DecidesAboutTimeWhenTasksHaveLoaded) {
  World world;
  const auto pause = world.Create<PauseController>();
  const auto menu = world.Create<SceneLoader>();
  world.Create<InputManager>();
  world.Spawn("player/player");
  world.Step();
  pause->SetNormalTimeScale(0.5f);
  // About 0.4 seconds of this are left after the next line, so the menu opens and closes while the
  // tasks still load. That must not start time early.
  LoadingTaskQueue::AddDelay(0.5);
  world.Run(0.1f);
  pause->AddPauser(menu);
  pause->RemovePauser(menu);
  world.Step();
  EXPECT_EQ(Time::timeScale, 0) << "it still loads";
  pause->AddPauser(menu);
  // This outlasts the delay, so now only the menu holds time; once it is gone, the normal 0.5
  // returns.
  world.Run(1);
  ASSERT_FALSE(LoadingTaskQueue::HasTasks());
  EXPECT_EQ(Time::timeScale, 0) << "the menu is still open";
  pause->RemovePauser(menu);
  EXPECT_EQ(Time::timeScale, 0.5f);
}

TEST(PauseController, WaitsForWhoeverLeftTheWindowBeforeTheLoad) {
  World world;
  const auto pause = world.Create<PauseController>();
  const auto loader = world.Create<SceneLoader>();
  loader->isLoading = true;
  // The focus is lost during the load. Neither ClearPausers nor the end of the load may start
  // time; only the returning focus does.
  Frame::SetFocused(false);
  pause->ClearPausers();
  loader->isLoading = false;
  pause->Apply();
  EXPECT_EQ(Time::timeScale, 0);
  Frame::SetFocused(true);
  EXPECT_EQ(Time::timeScale, 1);
}

}  // namespace
}  // namespace halvorn

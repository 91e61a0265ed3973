/*
 * Checks the ways into the game: a spawner that starts it where it isn't running yet, the boot
 * screen that leads on at a key press, and the screen's restraint while a scene already loads. A
 * last case checks which addresses may be opened.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/input/InputEvents.h"
#include "engine/scene/Resources.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/store/PlatformService.h"
#include "halvorn/start/BootScreen.h"
#include "halvorn/start/BootstrapSpawner.h"
#include "halvorn/start/GameBootstrap.h"

namespace halvorn {
namespace {

Ref<BootstrapSpawner> OpenScene(World& world) {
  const auto object = world.Create();
  // The spawner acts when its object becomes active, so its prefabs must be set before that.
  object->SetActive(false);
  const auto spawner = object->AddComponent<BootstrapSpawner>();
  spawner->bootstrapPrefab = Resources::Load<GameObject>("game/bootstrap");
  spawner->extraPrefabs = {nullptr, GameObject::CreatePrefab("Music")};
  object->SetActive(true);
  return spawner;
}

TEST(BootstrapSpawner, StartsTheGameWhereNobodyHas) {
  World world;
  EXPECT_TRUE(OpenScene(world)->HasStartedGame());
  const auto game = GameBootstrap::Instance();
  ASSERT_TRUE(game);
  // A second scene finds the game running, so its spawner must leave the first instance alone.
  EXPECT_FALSE(OpenScene(world)->HasStartedGame());
  EXPECT_EQ(GameBootstrap::Instance(), game);
}

TEST(BootScreen, LeadsOnWhenThePlayerIsThere) {
  World world;
  GameSettings::Instance()->menuSceneName = "start";
  const auto screen = world.Create<BootScreen>();
  world.Run(0.1f);
  EXPECT_TRUE(screen);
  InputEvents::Press(KeyCode::Return);
  world.Run(0.1f);
  // The reference turns false because loading the next scene destroyed the screen.
  EXPECT_FALSE(screen);
  EXPECT_TRUE(GameBootstrap::Instance());
}

TEST(BootScreen, LeavesItToTheCurtainThatIsFallingAlready) {
  World world;
  Application::SetPersistentDataPath("");
  SceneManager::LoadSceneNow("splash");
  while (!SceneLoader::Instance()->isLoading) world.Step();
  // The key comes only after the loader has begun by itself, so the screen must ignore it. The
  // menu is absent after 0.1 seconds and there once the load has had 2 more.
  InputEvents::Press(KeyCode::Return);
  world.Run(0.1f);
  EXPECT_FALSE(MainMenuController::Instance()) << "it would be loaded twice";
  world.Run(2);
  EXPECT_TRUE(MainMenuController::Instance());
}

TEST(PlatformService, OpensNothingButWebPages) {
  LogCapture log;
  // An address that isn't a web page ends in exactly one logged error.
  PlatformService::OpenUrl("file:///etc/passwd");
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
}

}  // namespace
}  // namespace halvorn

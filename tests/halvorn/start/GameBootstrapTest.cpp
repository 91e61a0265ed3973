/*
 * Starts the game, once through its first scene and once from a bootstrap put together by hand,
 * and checks what stands afterwards. The options file is what the cases share: it is read at the
 * start, written by a background worker, and outlives a world, so a case that depends on its
 * content writes it first.
 */
#include "halvorn/start/GameBootstrap.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Frame.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/Transform.h"
#include "engine/services/Console.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/store/PlatformSettings.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/start/StartupAsset.h"

namespace halvorn {
namespace {

using testing::ElementsAre;

// The names come in the order of the components, and ElementsAre compares that order too.
std::vector<std::string> ComponentsOf(const GameObject& object) {
  std::vector<std::string> names;
  for (const Component* component : object.Components()) names.emplace_back(component->Type().name);
  return names;
}

std::string OptionsPath() { return FileStorage::StorageFolder() + "options.json"; }

TEST(GameBootstrap, StartsTheGameFromTheFirstScene) {
  World world;
  ASSERT_TRUE(SceneManager::LoadSceneNow("start"));
  const auto game = GameBootstrap::Instance();
  ASSERT_TRUE(game);
  EXPECT_THAT(ComponentsOf(*game->gameObject),
              ElementsAre("Transform", "GameBootstrap", "SaveFiles", "PauseController",
                          "RunInventory", "SaveManager", "CheatCommands", "SpatialGridRegistry"));
  ASSERT_GE(game->transform->ChildCount(), 3);
  EXPECT_THAT(ComponentsOf(*game->transform->GetChild(0)->gameObject),
              ElementsAre("Transform", "ObjectPool"));
  EXPECT_EQ(game->transform->GetChild(1), game->runtimeRoot);
  EXPECT_TRUE(Console::Instance());
  EXPECT_TRUE(InputManager::Instance());
  EXPECT_TRUE(SoundEventManager::Instance());
  EXPECT_TRUE(PlatformSettings::Active());
  // Files are written in the background, so looking for one before this call would be a race.
  BackgroundWorker::FinishWrites();
  EXPECT_TRUE(std::filesystem::exists(OptionsPath()));

  // Loading the scene again brings a second bootstrap. The first must stay the instance, and the
  // second must not add the other components.
  ASSERT_TRUE(SceneManager::LoadSceneNow("start"));
  EXPECT_EQ(GameBootstrap::Instance(), game);
  const auto all = Object::FindObjectsOfType<GameBootstrap>();
  ASSERT_EQ(all.size(), 2u);
  EXPECT_EQ(ComponentsOf(*all[1]->gameObject).size(), 2u);  // the second does nothing

  // The language is set at the Localizer, yet it has to arrive in the options that are saved.
  Localizer::SetLanguage("German");
  EXPECT_EQ(SaveManager::Instance()->options.language, "German");

  Frame::Quit();
  EXPECT_TRUE(*GameBootstrap::IsQuitting);
  EXPECT_TRUE(TypeRegistry::IsShuttingDown());
}

int initialised = 0;
class Hello : public StartupAsset {
 public:
  void Initialise() override { ++initialised; }
  TYPE(Hello, StartupAsset)
};
DESCRIBE(Hello)

TEST(GameBootstrap, GoesOnWhenAStepFails) {
  World world;
  LogCapture log;
  // The counter is global, so it starts anew in case the test is repeated within one process.
  initialised = 0;
  File::Write(OptionsPath(), "{ \"saveSlot\": 2 ");  // damaged
  Application::arguments = {"Developer"};
  const auto object = world.Create("Game");
  // The object stays inactive until the lists are filled; otherwise the bootstrap would start with
  // them empty. Each list begins with a null, which must not keep the next entry from its turn.
  object->SetActive(false);
  const auto game = object->AddComponent<GameBootstrap>();
  game->startupAssets = {nullptr, new Hello};
  game->startupPrefabs = {nullptr, GameObject::CreatePrefab("Music")};
  object->SetActive(true);
  EXPECT_FALSE(*GameBootstrap::LaunchFlag);  // the case counts
  EXPECT_EQ(initialised, 1);
  // The missing prefab adds no child.
  EXPECT_EQ(game->transform->ChildCount(), 3);
  EXPECT_TRUE(log.Contains("At the start, the platform settings"));
  BackgroundWorker::FinishWrites();
  EXPECT_TRUE(std::filesystem::exists(OptionsPath()));
  // The unreadable options are kept under another name, while a fresh file takes their place.
  EXPECT_TRUE(std::filesystem::exists(OptionsPath() + ".damaged1"));
  // The arguments are global and would reach the next case.
  Application::arguments.clear();
}

TEST(GameBootstrap, TakesTheProfileFromTheOptions) {
  for (const auto& [stored, slot] : {std::pair(2, 2), std::pair(7, 0)}) {  // no page lists that one
    World world;
    // Written before the scene loads, since the slot is taken at the start. 2 is kept, and 7 falls
    // back to 0, both in SaveFiles and in the options.
    File::Write(OptionsPath(), Text("{ \"saveSlot\": ", stored, " }"));
    ASSERT_TRUE(SceneManager::LoadSceneNow("start"));
    EXPECT_EQ(*SaveFiles::CurrentSlot, slot);
    EXPECT_EQ(SaveManager::Instance()->options.saveSlot, slot);
  }
}

}  // namespace
}  // namespace halvorn

#include "halvorn/run/RunInventory.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/scene/Frame.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/BackgroundWorker.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/ItemPoolManager.h"
#include "halvorn/run/LevelManager.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {
namespace {

/// What a profile remembers, in a folder that outlives the game.
class CollectionDeathTest : public testing::Test {
 protected:
  CollectionDeathTest() { Application::SetPersistentDataPath(folder_); }
  ~CollectionDeathTest() override {
    std::filesystem::remove_all(folder_);
    Application::SetPersistentDataPath("");
  }

  struct Game {
    World world;
    Ref<RunInventory> inventory;
    Game() {
      SceneManager::LoadSceneNow("start");
      inventory = RunInventory::Instance();
    }
  };
  const std::string folder_ = Text(testing::TempDir(), "collection", getpid());
};

/// In the middle of a level.
[[noreturn]] void FightAndCrash() {
  World world;
  SceneManager::LoadSceneNow("start");
  world.Create<LevelManager>();
  for (const char* thing : {"enemies/gunner/gunner", "enemies/gunner/gunner", "props/bell"}) {
    const auto body = world.Spawn(thing)->GetComponentInChildren<DamageableBody>();
    world.Step();
    body->Kill();
  }
  RunInventory::ReportDefeat(world.Spawn("props/sun")->GetComponent<WorldItem>());
  RunInventory::Instance()->IncrementCounter(2);
  RunInventory::Instance()->IncrementCounter(7);  // nobody counts these
  world.Run(5.1f);
  BackgroundWorker::FinishWrites();
  std::_Exit(0);
}

TEST_F(CollectionDeathTest, SurvivesACrashInTheMiddleOfALevel) {
  EXPECT_EXIT(FightAndCrash(), testing::ExitedWithCode(0), "");
  EXPECT_EXIT(FightAndCrash(), testing::ExitedWithCode(0), "");

  Game game;
  const CollectionRecord& record = game.inventory->record;
  ASSERT_EQ(record.killTally.size(), 1u);
  EXPECT_EQ(record.killTally[0].name, "Gunner");
  EXPECT_EQ(record.killTally[0].count, 4);
  ASSERT_EQ(record.brokenTally.size(), 1u);
  EXPECT_EQ(record.brokenTally[0].count, 2);
  EXPECT_EQ(record.activity.counters, (std::vector{0, 0, 2, 0, 0}));
  EXPECT_EQ(record.runTally.runsPlayed, 0);
  EXPECT_TRUE(game.inventory->ContainsId("Old sun"));
  EXPECT_FALSE(game.inventory->ContainsId("Bell"));
  EXPECT_TRUE(game.inventory->ContainsId(""));
}

[[noreturn]] void DieAndCrash() {
  World world;
  SceneManager::LoadSceneNow("start");
  world.Create<LevelManager>()->FinishRun();
  BackgroundWorker::FinishWrites();
  std::_Exit(0);
}

TEST_F(CollectionDeathTest, LetsNobodyEscapeDeathByACrash) {
  EXPECT_EXIT(DieAndCrash(), testing::ExitedWithCode(0), "");
  Game game;
  EXPECT_EQ(game.inventory->record.runsLost, 1);
  EXPECT_TRUE(SaveManager::Run().runOver);
}

TEST_F(CollectionDeathTest, IsForgottenWithItsProfile) {
  {
    Game game;
    game.inventory->CountRunWon();
    RunInventory::CountRunLost();
    EXPECT_EQ(game.inventory->GetRunTally().runsPlayed, 2);
    SaveManager::Instance()->NewProfile();
    EXPECT_EQ(game.inventory->GetRunTally().runsPlayed, 0);
    game.inventory->CountRoomEntered();
    Frame::Quit();
  }
  Game game;
  EXPECT_EQ(game.inventory->GetRunTally().runsPlayed, 0);
  EXPECT_EQ(game.inventory->record.activity.roomsEntered, 1);
}

TEST_F(CollectionDeathTest, KnowsWhatWasDoneOftenEnough) {
  Game game;
  CollectionRecord& record = game.inventory->record;
  record.runTally.runsPlayed = 3;
  record.killTally = {{"Runner", 30}};
  record.brokenTally = {{"Old sun", 1}};
  record.discoveries = {{"Half ring", 1}};
  const std::pair<const char*, bool> cases[] = {{"", true},
                                                {"Half ring", true},
                                                {"Serpent", false},
                                                {"Serpent or Runs 3", true},
                                                {"Runs 4", false},
                                                {"Runner 30", true},
                                                {"Runner 31", false},
                                                {"Old sun 1", true},
                                                {"Serpent or Runs 4", false},
                                                {"Nobody 1", false}};
  for (const auto& [key, isKnown] : cases)
    EXPECT_EQ(game.inventory->ContainsId(key), isKnown) << key;
  EXPECT_EQ(game.inventory->DescribeId("Serpent or Runner 40"),
            "Beat the Serpent, or Runner: 30 of 40");
}

TEST_F(CollectionDeathTest, GivesOnceWhatARunEarns) {
  Game game;
  const auto pools = game.world.Create<ItemPoolManager>();
  pools->TakeGifts();  // whatever was due
  auto& owned = SaveManager::Instance()->profile.ownedNames;
  for (const auto& item : pools->pool)
    if (item->requiredDiscovery == "Runs 1") std::erase(owned, item->Id());
  game.inventory->record.runTally.runsPlayed = 1;
  const auto gifts = pools->TakeGifts();
  ASSERT_EQ(gifts.size(), 1u);
  EXPECT_FALSE(ItemPoolManager::IsLocked(gifts.front()));
  EXPECT_TRUE(pools->TakeGifts().empty());
}

}  // namespace
}  // namespace halvorn

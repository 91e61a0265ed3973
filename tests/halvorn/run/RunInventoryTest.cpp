/*
 * Plays short games against a real save folder and checks what RunInventory keeps, unlocks and
 * announces. Deeds go in through its counting and reporting calls or straight into its record, and
 * come out as tallies, ids, news, gifts or achievements. Where persistence matters, a first game
 * ends by crash, quit or reload, and a later look at the record shows what reached the disk. The
 * folder is the one thing such games share, so background writes have to finish before a process
 * is cut off.
 */
#include "halvorn/run/RunInventory.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <limits>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/scene/Frame.h"
#include "engine/scene/SceneManager.h"
#include "engine/services/SteamClient.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/BackgroundWorker.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/objectives/RunModifier.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {
namespace {

/// What a profile remembers, in a folder that outlives the game.
class CollectionDeathTest : public testing::Test {
 protected:
  // The path is set before a test body can start a game, so that loading and saving both happen in
  // the test's own folder.
  CollectionDeathTest() { Application::SetPersistentDataPath(folder_); }
  ~CollectionDeathTest() override {
    std::filesystem::remove_all(folder_);
    Application::SetPersistentDataPath("");
  }

  struct Game {
    // Declared before the inventory reference, so the world is built first and destroyed last. The
    // constructor body then loads the scene before it asks for the instance.
    World world;
    Ref<RunInventory> inventory;
    Game() {
      SceneManager::LoadSceneNow("start");
      inventory = RunInventory::Instance();
    }
  };
  // The process id keeps test processes that run at the same time out of each other's saves. As a
  // member it is initialised before the constructor body, which already uses it.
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
  RunInventory::Instance()->IncrementCounter(FindKind::Weapon);
  RunInventory::Instance()->IncrementCounter(7);  // nobody counts these
  // Nothing here asks for a save, so the record has to be written by the calls above or during
  // these 5.1 seconds of play.
  world.Run(5.1f);
  // _Exit runs no destructors and no exit handlers, so a write still queued would be lost without
  // this wait.
  BackgroundWorker::FinishWrites();
  std::_Exit(0);
}

TEST_F(CollectionDeathTest, SurvivesACrashInTheMiddleOfALevel) {
  // Each crash happens in a child process, so its memory is gone and only the folder carries over.
  // The second child must load the first one's record and add to it: two gunners twice make 4, one
  // bell twice makes 2.
  EXPECT_EXIT(FightAndCrash(), testing::ExitedWithCode(0), "");
  EXPECT_EXIT(FightAndCrash(), testing::ExitedWithCode(0), "");

  Game game;
  const CollectionRecord& record = game.inventory->record;
  ASSERT_EQ(record.killTally.size(), 1u);
  EXPECT_EQ(record.killTally[0].name, "Gunner");
  EXPECT_EQ(record.killTally[0].count, 4);
  ASSERT_EQ(record.brokenTally.size(), 1u);
  EXPECT_EQ(record.brokenTally[0].count, 2);
  // Five counters exist, so the 7 counted above falls outside and must leave no trace. The weapon
  // was counted once per crash, hence 2 in its place.
  EXPECT_EQ(record.activity.counters, (std::vector{0, 0, 2, 0, 0}));
  EXPECT_EQ(record.runTally.runsPlayed, 0);
  EXPECT_TRUE(game.inventory->ContainsId("Old sun"));
  EXPECT_FALSE(game.inventory->ContainsId("Bell"));
  EXPECT_TRUE(game.inventory->ContainsId(""));
}

[[noreturn]] void DieAndCrash() {
  World world;
  SceneManager::LoadSceneNow("start");
  // No time passes between the defeat and the exit, so FinishRun itself must have handed the loss
  // over for writing.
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
    // The inventory object stays the same while the profile changes, so its tally must drop from 2
    // to 0 in place. The room counted next belongs to the new profile, and the second game must
    // find that one alone.
    EXPECT_EQ(game.inventory->GetRunTally().runsPlayed, 0);
    game.inventory->CountRoomEntered();
    Frame::Quit();
  }
  Game game;
  EXPECT_EQ(game.inventory->GetRunTally().runsPlayed, 0);
  EXPECT_EQ(game.inventory->record.activity.roomsEntered, 1);
}

TEST_F(CollectionDeathTest, CountsOnFromADamagedNumber) {
  {
    Game game;
    // One more loss on top of the largest int would overflow, which is undefined for signed
    // numbers and often shows as a negative count.
    game.inventory->record.runsLost = std::numeric_limits<int>::max();
    game.inventory->Save();
    Frame::Quit();
  }
  Game game;
  RunInventory::CountRunLost();
  EXPECT_GT(game.inventory->HowOften("Runs"), 0);
}

TEST_F(CollectionDeathTest, KeepsADeedAsSoonAsItIsDone) {
  Game game;
  const auto kill = [&](const char* thing) {
    const auto body = game.world.Spawn(thing)->GetComponentInChildren<DamageableBody>();
    game.world.Step();
    body->Kill();
  };
  game.world.Create<LevelManager>();
  // Nine is one short of the ten that are asked for. The gunner's kill sets off the counting but
  // must not help, and the dart's kill makes it ten.
  game.inventory->record.killTally = {{"Dart", 9}};
  kill("enemies/gunner/gunner");
  EXPECT_FALSE(game.inventory->ContainsId("10 Darts"));
  EXPECT_FALSE(game.inventory->ContainsId("Dart")) << "only names that are stored count";
  EXPECT_EQ(game.inventory->DescribeId("10 Darts"),
            "Beat the Dart: 9 of 10, or play more runs: 0 of 6");
  kill("enemies/dart/dart");
  EXPECT_TRUE(game.inventory->ContainsId("10 Darts"));
  // The news has not been taken yet, so it must come back from what was stored, not from memory
  // that the reload replaces.
  game.inventory->Reload();  // as when he leaves before he is told of it
  game.world.Run(0.5f);
  EXPECT_EQ(game.inventory->TakeNews(), std::vector<std::string>{"10 Darts"});
  EXPECT_TRUE(game.inventory->TakeNews().empty()) << "it is told once";
  EXPECT_EQ(game.inventory->DescribeId("Serpent"), "Beat the Serpent");

  std::vector<std::size_t> gifts;
  for (const char* machine : {"Half ring", "Ring pair"}) {
    // The push goes straight into the record and past the inventory's methods, so a counting call
    // follows before the news is taken.
    game.inventory->record.discoveries.push_back({machine, 1});
    game.inventory->IncrementCounter(FindKind::Key);
    gifts.push_back(game.inventory->TakeNews().size());
  }
  EXPECT_EQ(gifts, (std::vector<std::size_t>{1, 0})) << "both leave the same thing";
}

/// Whoever falls or leaves before his level is won is told the next time, and then never again.
TEST_F(CollectionDeathTest, TellsOfAGreatMachineUntilItWasHeard) {
  Game game;
  // Every call starts a new run first, so the name returned was put there by this defeat and is no
  // leftover of the last one.
  const auto beat = [&] {
    SaveManager::Instance()->StartNewRun();
    RunInventory::ReportDefeat(game.world.Spawn("great/ball/ball")->GetComponent<WorldItem>());
    return SaveManager::Run().newestDiscovery.name;
  };
  EXPECT_EQ(beat(), "Ball");
  EXPECT_EQ(game.inventory->TakeNews(), (std::vector<std::string>{"Ball", "Legacy of the Ball"}))
      << "a kit and a weapon wait for him, though he may fall";
  EXPECT_EQ(beat(), "Ball");
  EXPECT_TRUE(game.inventory->TakeNews().empty());
  // Taking the news did not silence the discovery, as the second beat shows. Only this mark does,
  // and it uses the id "ball", not the displayed name "Ball".
  SaveManager::Instance()->profile.MarkSeen("ball");  // what the lift says of it
  EXPECT_EQ(beat(), "");
}

/// He has reached a floor as soon as he is there, also if he falls on it.
TEST_F(CollectionDeathTest, CountsAFloorFromItsFirstRoomOn) {
  Game game;
  ASSERT_TRUE(SaveManager::CurrentRun());
  for (const int floor : {4, 5}) {
    SaveManager::CurrentRun()->floor = floor;
    // Checked before the room is counted: on the second pass the floor is already 5, yet the
    // number alone must not be enough.
    EXPECT_FALSE(game.inventory->ContainsId("Floor 5"));
    game.inventory->CountRoomEntered();
  }
  EXPECT_TRUE(game.inventory->ContainsId("Floor 5"));
}

TEST_F(CollectionDeathTest, GivesOnceWhatARunEarns) {
  Game game;
  const auto pools = game.world.Create<ItemPoolManager>();
  const auto swallow = pools->Find("swallow");
  game.inventory->CountRunWon();
  EXPECT_TRUE(pools->TakeGifts().empty()) << "the run goes on, and earns it once";
  EXPECT_TRUE(ItemPoolManager::IsLocked(swallow));
  RunInventory::CountRunLost();
  const auto gifts = pools->TakeGifts();
  ASSERT_EQ(gifts.size(), 1u);
  EXPECT_EQ(gifts.front(), swallow);
  EXPECT_FALSE(ItemPoolManager::IsLocked(swallow));
  EXPECT_TRUE(pools->TakeGifts().empty());
}

/// The first level of all asks for nothing.
TEST_F(CollectionDeathTest, HonoursNobodyForWishesThatNobodyHad) {
  Game game;
  RunInventory::ReportObjectives({});
  // Waits for the worker first, so that an honour still on its way could not slip past the check.
  BackgroundWorker::FinishWrites();
  EXPECT_FALSE(SteamClient::IsAchieved("ALL_OBJECTIVES"));
}

/// With three purchases he hasn't got it all yet: most things come by what he does.
TEST_F(CollectionDeathTest, HonoursWhoeverOwnsAllButTwoThings) {
  Game game;
  const auto pools = game.world.Create<ItemPoolManager>();
  game.world.Step();
  auto& owned = SaveManager::Instance()->profile.ownedNames;
  const auto isHonoured = [] {
    RunInventory::CheckUnlockAchievements();
    BackgroundWorker::FinishWrites();
    return SteamClient::IsAchieved("ALL_BOUGHT");
  };
  // Takes whatever needs no discovery and skips what is owned already, so no name is listed twice.
  // That earns the first honour but not the full one.
  for (const auto& item : pools->pool)
    if (item->requiredDiscovery.empty() && !std::ranges::count(owned, item->Id()))
      owned.push_back(item->Id());
  EXPECT_FALSE(isHonoured());
  EXPECT_TRUE(SteamClient::IsAchieved("FIRST_BOUGHT"));
  owned.clear();
  for (const auto& item : pools->pool) owned.push_back(item->Id());
  // Needs a pool of at least three, or the unsigned subtraction wraps. With 10 items, 7 stay owned
  // and are too few; giving back the last, which was among those cut, makes 8, and two missing are
  // allowed.
  owned.resize(owned.size() - 3);
  EXPECT_FALSE(isHonoured());
  owned.push_back(pools->pool.back()->Id());
  EXPECT_TRUE(isHonoured());
}

}  // namespace
}  // namespace halvorn

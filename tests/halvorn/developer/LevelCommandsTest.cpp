/*
 * Checks the commands that ask for a certain level or end the present one. A wish changes the
 * choices that the map offers, by layout or by seed and place, and a wish that cannot be met is
 * logged as an error. Scenes take frames to load, so the tests step the world until the base scene
 * or the level is there before they ask for anything.
 */
#include "halvorn/developer/LevelCommands.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/menus/results/RunEndSequence.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/choice/RewardItemView.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/LevelFlagSetter.h"
#include "tests/halvorn/Run.h"

namespace halvorn {
namespace {

TEST(LevelCommands, KeepsAWishUntilTheNextLevel) {
  World world;
  BeginRun();
  const auto map = RunMapManager::Instance();
  // Looks the choice up anew at each call, because wishes and a reloaded base scene change what
  // the map offers.
  const auto layout = [&] { return map->CurrentColumnNodes().at(0)->choice->layoutKind; };
  while (!map->baseScene) world.Step();
  const LayoutKind usual = layout();
  // The usual layout is not known beforehand, so the test wishes for one that surely differs from
  // it.
  const LayoutKind other = usual == LayoutKind::Ring ? LayoutKind::TwoParts : LayoutKind::Ring;

  // As it is during a level.
  SceneManager::MoveGameObjectToScene(LevelManager::Instance()->gameObject, map->baseScene);
  SceneManager::SetActiveScene(map->baseScene);
  LevelCommands::WishForLayout(other);
  EXPECT_EQ(layout(), other);
  map->UnloadBaseScene();
  // At least ten frames, then as many as the scene needs. Asking for the scene alone could end the
  // loop at once, while the old one is still set.
  for (int frame = 0; frame < 10 || !map->baseScene; ++frame) world.Step();
  EXPECT_TRUE(LevelFlagSetter::Exists());

  LevelCommands::WishForNothing();
  EXPECT_FALSE(LevelFlagSetter::Exists());
  // Without the wish the choice has its former layout again: the wish covered it but did not
  // replace it.
  EXPECT_EQ(layout(), usual);
}

TEST(LevelCommands, OfferTheLevelOfAReport) {
  World world;
  BeginRun();
  const auto map = RunMapManager::Instance();
  while (!map->baseScene) world.Step();
  CheatCommands::SetFloor(3);
  LevelCommands::WishForSeed(1234, "kiln");
  ASSERT_EQ(map->CurrentColumnNodes().size(), 3u);
  // All three choices lead to the wished level, so it does not matter which one is taken.
  for (const auto& node : map->CurrentColumnNodes()) {
    EXPECT_EQ(node->choice->seed, 1234);
    EXPECT_EQ(node->choice->floor, 3);
    EXPECT_EQ(node->choice->content->Id(), "kiln");
  }
  LogCapture log;
  // A place belongs to a floor. The crown is refused on floor 3 and the kiln on floor 6, which
  // makes the two errors; the crown is accepted once the floor is 6.
  LevelCommands::WishForSeed(1234, "crown");  // that is on floor 6
  CheatCommands::SetFloor(6);
  LevelCommands::WishForSeed(1234, "kiln");
  EXPECT_EQ(log.Count(LogLevel::Error), 2) << "or another place would come";
  LevelCommands::WishForSeed(1234, "crown");
  EXPECT_EQ(map->CurrentColumnNodes().front()->choice->seed, 1234);
}

TEST(LevelCommands, EndTheFirstLevelOnceItIsPlayed) {
  World world;
  FeatureSettings::Instance()->skipsIntroduction = false;
  FeatureSettings::Instance()->skipsFilm = true;
  SceneManager::LoadSceneNow("run");
  const auto level = [] { return LevelManager::Instance(); };
  // The manager itself appears only after some steps, so it is asked for each time before IsBuilt.
  for (int i = 0; i < 3000 && !(level() && level()->IsBuilt()); ++i) world.Step();
  LevelCommands::AbortLevel();
  EXPECT_FALSE(level()->levelCleared) << "he sits in the base";
  LevelCommands::ClearLevel();
  world.Run(0.1f);
  EXPECT_FALSE(LiveActorRegistry::LiveActors().empty()) << "nobody could end it any more";

  // The same AbortLevel that did nothing in the base must work once he has entered the level.
  CheatCommands::EnterLevelAtNearestNode();
  world.Run(3);
  LevelCommands::AbortLevel();
  world.Run(15);
  EXPECT_TRUE(RunEndSequence::Instance()->IsActive()) << "no lesson holds it up";
  EXPECT_LT(RunResultsPresenter::Instance()->boardRoot->LocalPosition().y, 3)
      << "or he sees no way on the map";
}

}  // namespace
}  // namespace halvorn

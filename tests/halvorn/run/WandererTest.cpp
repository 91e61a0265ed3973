// Somebody made of code plays a few runs; build/bin/playtest lets him play hundreds.

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Time.h"
#include "engine/input/InputEvents.h"
#include "engine/scene/Frame.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/menus/results/RunEndSequence.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "tests/playtest/Trip.h"
#include "tests/playtest/Wanderer.h"

namespace halvorn {
namespace {

// The parameter is the seed of the trip.
class WholeRun : public testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(Seeds, WholeRun, testing::Values(11, 12));

// Both seeds must get through a level without trouble, but just seed 12 makes the trip twice to
// compare the traces, since a second trip takes as long as the first.
TEST_P(WholeRun, EndsWithoutTroubleAndTheSameWayEachTime) {
  TripPlan plan;
  plan.seed = GetParam();
  plan.levels = 1;
  const TripReport trip = Travel(plan);
  for (const std::string& fault : trip.faults) ADD_FAILURE() << fault;
  EXPECT_EQ(trip.stuck, "");
  // Leaps of other things are noted in the report as well, but those of the eye alone fail the
  // test.
  for (const Onlooker::Leap& leap : trip.leaps)
    EXPECT_FALSE(leap.what.starts_with("The eye"))
        << leap.what << ' ' << leap.worst << ' ' << leap.where;
  if (plan.seed == 12) {
    EXPECT_EQ(Travel(plan).trace, trip.trace);
  }
}

/// The air carries him over the roofs where a hall stands right before the lift.
TEST(Wanderer, IsBroughtIntoAHallWhateverStandsBeforeTheLift) {
  for (const int seed : {5110, 5123}) {
    TripPlan plan;
    plan.seed = seed;
    plan.floor = 5;
    plan.longest = 25;  // he is in within twelve
    // Looks for one reason alone: a trip that ends for lack of time once he is inside still
    // passes.
    EXPECT_EQ(Travel(plan).stuck.find("outside"), std::string::npos) << seed;
  }
}

/// A new player, who is told how it goes or skips that, or never opens the map as he is told.
class FirstRun : public testing::TestWithParam<std::string> {};
// The parameter doubles as the name of the test, so it may hold nothing but letters, digits and
// underscores.
INSTANTIATE_TEST_SUITE_P(Introduction, FirstRun,
                         testing::Values("Skipped", "Watched", "WithoutMap"),
                         [](const auto& info) { return info.param; });

TEST_P(FirstRun, ReachesAndWinsTheFirstFight) {
  const bool skips = GetParam() == "Skipped", usesMap = GetParam() != "WithoutMap";
  World world;
  SceneManager::LoadSceneNow("run");
  SaveManager::Run().seed = 7;
  ASSERT_TRUE(PresentationSequencer::IsSpecialLevelKind());
  // Held down through the run that follows and released after it, so that the game has frames in
  // which to see it.
  if (skips) InputEvents::Press(KeyCode::Return);
  world.Run(skips ? 2 : 8);
  InputEvents::Release(KeyCode::Return);
  EXPECT_EQ(PresentationSequencer::IsTeaching(), !skips);

  Wanderer player(7);
  // One tracked thing less is enough, not the whole level: the ratio starts at 1 and falls with
  // the first. Without a level yet it is false, so the loop goes on.
  const auto hasWon = [] {
    const auto level = LevelManager::Instance();
    return level && level->timeRunning && level->RemainingTrackedRatio() < 1;
  };
  constexpr float kLongest = 300;
  // Ends with the win, with trouble or after 300 seconds, by the unscaled clock, which runs on
  // when the game slows or halts its own time. He acts before each step so that the frame sees his
  // keys.
  while (!hasWon() && player.trouble.empty() && Time::unscaledTime < kLongest) {
    player.Act();
    world.Step();
  }
  EXPECT_TRUE(hasWon()) << player.trouble << " " << player.Describe();
  // Or he would back out of the hall, and a dash that he holds yet wouldn't begin anew.
  for (const KeyCode key : {KeyCode::W, KeyCode::A, KeyCode::S, KeyCode::D, KeyCode::LeftShift})
    InputEvents::Release(key);
  const auto level = LevelManager::Instance();
  EXPECT_EQ(level->levelRooms.size(), level->moduleSlots.size()) << "each hall stands once";
  EXPECT_EQ(PlayerStartAnchor::Instance()->transform->Position(), level->startPoint);
  // A reference, so the check after the aborted level reads what has been noted by then.
  const SaveData& profile = SaveManager::Instance()->profile;
  EXPECT_TRUE(profile.introductionDone) << "and never comes back";
  const auto lesson = CaptionSettings::Instance()->levelBegun;
  EXPECT_EQ(FirstEncounterTracker::Instance()->HasSeen(lesson), skips)
      << "whoever leaves now is told the rest in short";
  // Without the map he fires a second time instead, so the round takes just as long and leaves one
  // thing undone.
  for (const char* action : {"Fire1", "Fire2", "Dash", usesMap ? "Overview" : "Fire1"}) {
    world.Run(1);
    InputEvents::SetAction(action);
    world.Run(0.1f);
    InputEvents::SetAction(action, 0);
  }
  EXPECT_EQ(PresentationSequencer::IsTeaching(), !usesMap) << "until he has done all of it";
  if (!usesMap) {
    level->AbortLevel();
    world.Run(20);
    EXPECT_TRUE(RunEndSequence::Instance()->IsActive()) << "no lesson holds him back";
    EXPECT_FALSE(profile.HasSeen("first-level")) << "the next level tells him in short";
  }
  Frame::Quit();
}

}  // namespace
}  // namespace halvorn

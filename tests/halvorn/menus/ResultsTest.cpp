/*
 * Checks what the player is told when a run or a trial ends: panels that count up, the page of
 * statistics, the name of whoever ended it with advice, the way back to the menu, and the board of
 * offers for the next level. Tests on the Results fixture use the player and level of its Arena,
 * while the last two create a World of their own. The page reads shared objects such as
 * SaveManager, RunInventory and PopupRequestQueue, so a test creates and fills them before it
 * opens the page. Many expectations are about time, so the lengths passed to world.Run are part of
 * them.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/core/DamageInfo.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/results/RunStatsScreen.h"
#include "halvorn/menus/results/TimedPopupPanel.h"
#include "halvorn/menus/results/WorldToScreenMapper.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/level/ItemRoster.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/start/PopupRequestQueue.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/Arena.h"
#include "tests/halvorn/Run.h"

namespace halvorn {
namespace {

class Results : public Arena {};

/// Shows one panel.
class Board : public Behaviour, public IPanelOwner {
 public:
  int done = 0;
  // Counts the calls, so that a test sees whether a panel has handed on to its owner and how
  // often.
  void Next() override { ++done; }
  TYPE(Board, Behaviour)
};
DESCRIBE(Board)

TEST_F(Results, CountUpAndTellWhenTheyAreDone) {
  const auto board = world.Create<Board>();
  const auto panel = world.Create<TimedPopupPanel>();
  panel->group = panel->gameObject->AddComponent<CanvasGroup>();
  panel->titleText = world.Create<Label>();
  panel->valueText = world.Create<Label>();
  panel->owner = board;
  panel->SetCount(69, 0);  // at 60 frames a second one of them comes to just that
  panel->Dim();
  panel->BeginReveal();
  // Three seconds pass with the game's time at a stand, and the panel must stay as dim as Dim left
  // it. Its clock has to be the scaled one.
  Time::timeScale = 0;
  world.Run(3);
  EXPECT_FLOAT_EQ(panel->group->Alpha(), 0.3f) << "waits below the menu";
  Time::timeScale = 1;
  // The panel takes 0.8 seconds before it counts and 1.15 to count. After 0.85 it is fully
  // visible, after 2.05 the number is complete, and by 2.25 the owner has been told.
  world.Run(0.85f);
  EXPECT_EQ(panel->group->Alpha(), 1);
  EXPECT_EQ(board->done, 0);
  world.Run(1.2f);
  EXPECT_EQ(panel->valueText->text, "+<b>69</b>");
  world.Run(0.2f);
  EXPECT_EQ(board->done, 1);

  panel->Dim();
  panel->SetCount(1000, 900);
  panel->BeginReveal();
  // Half way through the count from 900 to 1000 the number is near 950. A small difference takes
  // as long as the 69 above, and the tolerance of 5 allows for the length of a frame.
  world.Run(0.8f + 1.15f / 2);
  // substr(4) drops the leading "+<b>", and stoi stops by itself at the closing tag.
  EXPECT_NEAR(std::stoi(panel->valueText->text.substr(4)), 950, 5) << "as long as any other";

  panel->Hide();
  panel->Show();
  EXPECT_EQ(panel->group->Alpha(), 0);
  // No time passes between this line and the check, so the owner of a hidden panel has to be told
  // without waiting for a frame.
  panel->BeginReveal();
  EXPECT_EQ(board->done, 2) << "a hidden one is skipped";
  panel->Dim();
  // Start and target are equal, so there is nothing to count: 1.1 seconds are enough, where a
  // count would need 1.95.
  panel->SetCount(300, 300);
  panel->BeginReveal();
  world.Run(1.1f);
  EXPECT_EQ(board->done, 3) << "nor does one wait for what was never earned";
  panel->SetTime(75);
  EXPECT_EQ(panel->valueText->text, "1:15");
}

/// There are arcs for six floors, and the page stays from run to run.
TEST_F(Results, OfALostRunLightAsManyFloorsAsItHad) {
  world.Spawn("hud/hud");
  world.Step();
  const auto page = RunStatsScreen::Instance();
  RunRecord& run = world.Create<SaveManager>()->profile.currentRun;
  // On floor n the player has won n - 1 floors, and 19 is cut to 5 so that one of the six arcs is
  // left for the lost floor. The high floor comes first: when floor 2 follows on the same page,
  // arcs lit earlier have to go out again.
  for (const auto& [floor, won] : {std::pair(19, 5), {6, 5}, {2, 1}}) {
    run.floor = floor;
    page->Open();
    EXPECT_EQ(std::ranges::count(page->floorArcs, page->wonColour, &Image::color), won) << floor;
    EXPECT_EQ(page->floorArcs.at(won)->color, page->lostColour) << floor;
    page->Close();
  }
}

TEST_F(Results, OfALostRunEndItWhenTheyAreClosed) {
  world.Spawn("hud/hud");
  world.Step();
  const auto page = RunStatsScreen::Instance();
  RunRecord& run = world.Create<SaveManager>()->profile.currentRun;
  run.floor = 3;
  run.statistics.AddAmount({.instigator = world.Spawn("enemies/gunner/gunner")->transform});
  const auto told = OverlayCaptionPanel::Instance();
  told->ShowOverlay(Resources::Load<CaptionSequence>("captions/death-hold"));
  page->ShowForDuration();
  // The page comes between 1.3 and 1.6 seconds after it was asked for, so that the defeat itself
  // can be seen first.
  world.Run(1.3f);
  EXPECT_FALSE(page->IsShown());
  world.Run(0.3f);
  EXPECT_TRUE(page->IsShown());
  world.Run(0.5f);
  EXPECT_TRUE(told->CurrentLine()) << "is heard out above the page";
  EXPECT_EQ(Time::timeScale, 0);
  EXPECT_EQ(page->endText->text, "Gunner ended it on floor 3");
  EXPECT_EQ(std::ranges::count(page->floorArcs, page->wonColour, &Image::color), 2);

  // The key goes down for a single frame. The half second afterwards lets the page react before
  // the next check.
  const auto tap = [this] {
    InputEvents::Press(KeyCode::Return);
    world.Step();
    InputEvents::Release(KeyCode::Return);
    world.Run(0.5f);
  };
  world.Run(0.5f);
  EXPECT_FALSE(page->IsOnLastPage());
  EXPECT_EQ(page->wayOn->text, "Go on");
  // The first tap only completes the page, and the second one closes it. Closing also ends the
  // caption, marks the level's run as lost and lets time run again.
  tap();
  EXPECT_TRUE(page->IsOnLastPage()) << "a press shows all pages at once";
  EXPECT_TRUE(page->IsShown());
  EXPECT_EQ(page->wayOn->text, "Again");
  tap();
  EXPECT_FALSE(page->IsShown());
  EXPECT_FALSE(told->IsOverlayActive()) << "he lies there until it has had its say";
  EXPECT_TRUE(level->runLost);
  EXPECT_EQ(Time::timeScale, 1);
}

/// His clicks took the page away 0.6 seconds after it had come.
TEST_F(Results, OfALostRunStayForWhoeverStillFires) {
  world.Spawn("hud/hud");
  world.Create<SaveManager>();
  world.Step();
  RunStatsScreen::Instance()->ShowForDuration();
  // Thirteen clicks of 0.16 seconds make about 2.1 seconds. They begin before the page appears and
  // go on after it has, so clicks meant for the weapon fall on the open page.
  for (int i = 0; i < 13; ++i) {
    InputEvents::Press(KeyCode::Mouse0);
    world.Run(0.08f);
    InputEvents::Release(KeyCode::Mouse0);
    world.Run(0.08f);
  }
  EXPECT_TRUE(RunStatsScreen::Instance()->IsShown());
  EXPECT_FALSE(RunStatsScreen::Instance()->SkipRequested());
}

TEST_F(Results, OfALostRunPromiseOnlyWhatIsNotHisYet) {
  world.Spawn("hud/hud");
  world.Create<SaveManager>();
  world.Create<ItemPoolManager>();
  auto& record = world.Create<RunInventory>()->record;
  world.Step();
  const auto page = RunStatsScreen::Instance();
  // After 13 lost runs the next one is the 14th, which brings the Ibis. Once its legacy is among
  // the discoveries, the page looks further ahead, to the 16th: "3 more runs".
  record.runsLost = 13;
  page->Open();
  EXPECT_EQ(page->nextText->text, "After the next run: Ibis");
  record.discoveries = {{"Legacy of the Serpent", 1}};
  page->Open();
  EXPECT_EQ(page->nextText->text, "After 3 more runs: Goldfinch");
  record.runsLost = 24;
  page->Open();
  EXPECT_EQ(page->nextText->text, "");

  record.news = {"Legacy of the Half ring"};
  // While the queue of a trial exists, opening the page must leave the news in the record. Once it
  // is gone, the same call takes them out.
  const auto trial = world.Create<PopupRequestQueue>();
  page->Open();
  EXPECT_EQ(record.news.size(), 1) << "it has no place to tell of that";
  Object::DestroyImmediate(trial->gameObject);
  page->Open();
  EXPECT_EQ(record.news.size(), 0);
}

TEST_F(Results, OfATrialWaitBelowTheMenu) {
  world.Create<PopupRequestQueue>();
  level->AbortLevel();
  world.Run(1);
  // One second has passed since the level ended, and the five that follow don't count because time
  // stands still. About two are left, so the whole wait is three seconds of game time.
  Time::timeScale = 0;
  world.Run(5);
  Time::timeScale = 1;
  float left = 0;
  // Steps one frame at a time to measure the wait. The limit of 5 ends the loop if the menu never
  // comes, and the check below then fails.
  for (; left < 5 && !MainMenuController::isReturning; left += 1 / 60.f) world.Step();
  EXPECT_NEAR(left, 2, 0.1f) << "seconds until he is back in the main menu";
}

/// Or a wish for 6:30 would look kept, though it has failed.
TEST_F(Results, OfATrialCountTheSecondThatHasBegun) {
  world.Spawn("hud/hud");
  world.Create<PopupRequestQueue>();
  world.Run(0.5f);
  // 390.2 seconds are 6:30.2. Rounded up to 391 they read 6:31, while cutting off the fraction
  // would give 6:30.
  level->levelTime = 390.2f;
  const LogCapture log;
  level->AbortLevel();
  EXPECT_TRUE(log.Contains("Notice: Won in 6:31"));
}

TEST_F(Results, OfALostTrialLeadToTheMenuWithoutTheHud) {
  const auto hud = world.Spawn("hud/hud")->GetComponentInChildren<HudManager>();
  world.Spawn("menus/loader");
  world.Create<PopupRequestQueue>();
  world.Run(0.5f);
  // The page has to be open for Back to lead on from it. 0.2 seconds later the loader must be at
  // work and the HUD no longer visible.
  RunStatsScreen::Instance()->Open();
  world.Run(0.5f);
  RunStatsScreen::Instance()->Back();
  world.Run(0.2f);
  EXPECT_TRUE(SceneLoader::Instance()->isLoading);
  EXPECT_EQ(hud->mainGroup->Alpha(), 0);
}

TEST_F(Results, OfALostRunNameWhateverEndedIt) {
  RunStatistics run;
  // The same statistics serve for every case below, so each hit has to replace the name and advice
  // of the one before. The last check relies on this: an unknown attacker must leave the name
  // empty.
  const auto nameOf = [&run](const DamageInfo& damage) {
    run.AddAmount(damage);
    return run.lastAttacker;
  };
  const Ref<Transform> self = player->transform, blast = world.Create<Transform>();
  const Ref<WeaponItem> weapon = Resources::Load<WeaponItem>("weapons/heron");
  EXPECT_EQ(nameOf({.amount = 1}), "A fall");
  // His own hits are told apart by what comes with them: a weapon as cause gives its name, a
  // separate source without a cause is a blast, and a source that is himself is a maw.
  EXPECT_EQ(nameOf({.instigator = self, .source = blast, .cause = weapon}), "Your own Heron");
  EXPECT_EQ(nameOf({.instigator = self, .source = blast}), "Your own blast");
  EXPECT_EQ(nameOf({.instigator = self, .source = self}), "A maw");
  EXPECT_EQ(run.advice, "Blades turn inside its shining rim. Jump, then dash, and you are across.");
  const Ref<WeaponItem> gun = Resources::Load<WeaponItem>("enemies/gunner/shot");
  const auto known = world.Create("Roster");
  known->SetActive(false);  // until it has a room, or it reads all there are
  const auto roster = known->AddComponent<ItemRoster>();
  roster->rosterModules = {world.Create<Room>()};
  // The blast is a bare transform that tells nothing about its owner. The name can only be found
  // through the shot given as cause, by way of the Gunner in this roster.
  roster->actorListA = {
      Resources::Load<GameObject>("enemies/gunner/gunner")->GetComponent<ModuleIdentity>()};
  known->SetActive(true);
  EXPECT_EQ(nameOf({.instigator = blast, .source = blast, .cause = gun}), "Gunner") << "is gone";
  EXPECT_EQ(run.advice, "Lights up, then fires. Keep moving.");
  const auto ring = world.Spawn("great/ring/machine");
  EXPECT_EQ(nameOf({.instigator = ring->transform}), "Half ring");
  EXPECT_EQ(run.advice, "Dodge its beams, come near when it is down.");
  const auto burr = world.Spawn("enemies/burr/burr")->GetComponent<StunnableBody>();
  const auto burst = world.Create<Explosion>();
  // The source is set while the burr still exists, and the burr is destroyed before the hit. The
  // explosion must therefore have kept what is needed to name it.
  burst->SetSource(burr, {});
  Object::DestroyImmediate(burr->gameObject);
  EXPECT_EQ(nameOf({.instigator = burst->transform, .source = burst->transform}), "Burr");
  EXPECT_EQ(run.advice, "Blinks, then bursts. Shoot it while others stand by.");
  nameOf({.amount = 1});
  EXPECT_EQ(run.advice, "") << "there is none on falls";
  EXPECT_EQ(nameOf({.instigator = blast, .source = blast}), "") << "and not who hit him before";
}

/// Runners had taken nearly all, and he was told to keep moving before Gunners.
TEST_F(Results, OfALostRunAdviseOnWhoeverHurtMost) {
  RunStatistics run;
  const auto runner = world.Spawn("enemies/runner/runner"),
             gunner = world.Spawn("enemies/gunner/gunner");
  const auto hurt = [&run](const GameObject& by, float amount) {
    run.AddAmount({.amount = amount, .instigator = by.transform});
  };
  // Seven hits of 1 from the Runner stand against a single 0.6 from the Gunner, who struck last.
  // The name goes to the last one, the advice to whoever did far more harm.
  for (int i = 0; i < 7; ++i) hurt(*runner, 1);
  hurt(*gunner, 0.6f);
  EXPECT_EQ(run.lastAttacker, "Gunner");
  EXPECT_EQ(run.advice, "Runner hurt you most. Crouches, then leaps. Dash aside when it does.");
  // The Gunner now has 6 * 0.6 = 3.6 against 7. That is still less than the Runner, yet enough for
  // the advice to be about him, so the last attacker need not have hurt most.
  for (int i = 0; i < 5; ++i) hurt(*gunner, 0.6f);
  EXPECT_EQ(run.advice, "Lights up, then fires. Keep moving.");
}

/// Or the board would flicker at each press of a key.
TEST(Offers, StandInTheirPlacesAsSoonAsTheyAreShown) {
  World world;
  BeginRun();
  world.Run(0.5f);
  const auto board = RunResultsPresenter::Instance();
  const auto places = [&] {
    std::vector<Vector2> all;
    for (const auto& part : board->detailsLayout->GetComponentsInChildren<RectTransform>())
      all.push_back(part->AnchoredPosition());
    return all;
  };
  const auto floor = Resources::Load<FloorDefinition>("levels/floor-1");
  for (int seed = 1; seed < 6; ++seed) {
    ContentRoller choice(seed, 1, floor, Resources::Load<RewardDefinition>("levels/choir"));
    board->BuildStatLines(&choice);
    EXPECT_EQ(board->detailsGroup->Alpha(), 1);
    // Taken before any frame has passed. The places must be final within BuildStatLines itself and
    // not after a later layout, so the comparison below is exact.
    const auto first = places();
    world.Run(0.1f);
    EXPECT_EQ(places(), first);
  }

  ContentRoller choice(1, 1, floor, Resources::Load<RewardDefinition>("levels/choir"));
  choice.entries.clear();
  // The bell is there twice but is named once, and the great machine gets a line of its own before
  // the finds.
  for (const char* thing : {"props/bell", "great/ball/ball", "props/cricket", "props/bell"})
    choice.entries.emplace_back(Resources::Load<GameObject>(thing)->GetComponent<WorldItem>());
  board->BuildStatLines(&choice);
  EXPECT_EQ(board->contentName->text, "Great machine: Ball\nFinds: Bell, Cricket");

  board->PlaceLeft();
  world.Step();
  EXPECT_EQ(board->floorArcs->Alpha(), 0) << "they would leap to the other side with the next map";
}

TEST(RunGraph, ClimbsInSteps) {
  World world;
  const auto graph = world.Create<WorldToScreenMapper>();
  // Two events within 10 seconds: x is the time divided by 10, so 0.2 and 0.8, and each event
  // lifts the line by 1/2. Two points at the same x make the upright edge of a step.
  graph->PlotEventTimes({2, 8}, 10);
  const std::vector<Vector2> steps = {{0, 0},       {0.2f, 0}, {0.2f, 0.5f},
                                      {0.8f, 0.5f}, {0.8f, 1}, {1, 1}};
  EXPECT_EQ(graph->CutAt(1), steps);
  // A cut between two events ends on the level part: at x = 0.5 one of two has happened, so y is
  // 0.5.
  EXPECT_EQ(graph->CutAt(0.5f).back(), Vector2(0.5f, 0.5f));
  // Samples keep their value until the next one comes: 10 of 10 is height 1 up to x = 5/10, then 4
  // of 10 is 0.4 up to the end.
  graph->PlotSamples({{0, 10}, {5, 4}}, 10);
  EXPECT_EQ(graph->CutAt(1), (std::vector<Vector2>{{0, 1}, {0.5f, 1}, {0.5f, 0.4f}, {1, 0.4f}}));
  // With a length and a value of zero the height must still be a number. A NaN from 0/0 would fail
  // here, as it equals nothing.
  graph->PlotSamples({{0, 0}}, 0);
  EXPECT_EQ(graph->CutAt(1).back().y, 0);
}

}  // namespace
}  // namespace halvorn

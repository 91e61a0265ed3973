/*
 * Opens the page of records in the menu scene and compares its rows, figures and scrolling with
 * what a test has put into the record of RunInventory. The fixture loads the scene and fetches the
 * page. Each test fills the record before Open, since the rows are expected to stand half a second
 * later, and then plays keys or the mouse while the world runs on.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/input/InputEvents.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/menus/pages/EntryListPanel.h"
#include "halvorn/run/RunInventory.h"
#include "tests/halvorn/Run.h"

namespace halvorn {
namespace {

using testing::ElementsAre;

class Records : public testing::Test, protected KeyPlayer {
 protected:
  Records() {
    SceneManager::LoadSceneNow("menu");
    world.Run(1);
    // The scene has to hold at least one such page, as front() is taken without a check.
    page = Object::FindObjectsOfType<EntryListPanel>(true).front();
  }
  void Open() {
    page->Open();
    world.Run(0.5f);
  }
  void Press(KeyCode key) { Hold(key, 0.1f); }
  static std::vector<std::string> Texts(const EntryListPanel::List& list) {
    std::vector<std::string> texts;
    for (const auto& row : list.rows)
      texts.push_back(Text(row->nameText->text, " ", row->valueText->text));
    return texts;
  }

  Ref<EntryListPanel> page;
};

TEST_F(Records, CountWhatWasMet) {
  CollectionRecord& record = RunInventory::Instance()->record;
  // Kills and discoveries share list A, sorted by count: 10 + 8 + 7 + 3 = 28. The unknown name
  // with its 50 and the deed "Run 1" must appear neither as rows nor in the sum.
  record.killTally = {{"Gunner", 3}, {"Runner", 10}, {"No longer there", 50}, {"Dart", 7}};
  record.discoveries = {{"Walker", 8}, {"Run 1", 1}};  // a great machine and a deed
  record.brokenTally = {{"Old sun", 2}};
  record.runTally = {5, 1};
  // Powers of two, so that a sum tells which counters went into it: 24 can only be 8 + 16.
  record.activity.counters = {1, 2, 4, 8, 16};
  record.deepestFloor = 7;
  Open();
  EXPECT_THAT(Texts(page->listA), ElementsAre("Runner 10", "Walker 8", "Dart 7", "Gunner 3"));
  EXPECT_EQ(page->listA.totalText->text, "28");
  EXPECT_FALSE(page->listA.rows.back()->separator->activeSelf());
  EXPECT_TRUE(page->listA.rows.front()->separator->activeSelf());
  EXPECT_THAT(Texts(page->listB), ElementsAre("Old sun 2"));
  EXPECT_EQ(page->statTexts[0]->text, "5");
  EXPECT_EQ(page->statTexts[9]->text, "24") << "gadgets that he uses, and those that work alone";
  EXPECT_EQ(page->statTexts[10]->text, "7");

  page->Back();
  world.Run(0.5f);
  Open();
  EXPECT_EQ(page->listA.rows.size(), 4u) << "not all once more";
}

TEST_F(Records, ScrollAsFarAsThereAreRows) {
  auto& tally = RunInventory::Instance()->record.killTally;
  for (const char* name : {"Gunner", "Runner", "Dart", "Mole", "Rotor", "Nest"})
    tally.push_back({name, 1});
  Open();
  Press(KeyCode::S);
  EXPECT_EQ(page->scroll, 0) << "there is no list on this tab";
  Press(KeyCode::A);
  EXPECT_EQ(page->tab, 3) << "the last one";
  // From tab 0 the first A went round to 3; this one goes on to the tab with list A.
  Press(KeyCode::A);
  EXPECT_EQ(page->listA.indicator->Alpha(), 1);
  for (int i = 0; i < 3; ++i) Press(KeyCode::S);
  EXPECT_EQ(page->scroll, 2);
  // Four of six rows fit, so scrolling ends at 2 in spite of three presses, and the handle reaches
  // from 1 - 2/6 down to 0.
  EXPECT_FLOAT_EQ(page->listA.handle->AnchorMax().y, 1 - 2 / 6.f);
  EXPECT_NEAR(page->listA.handle->AnchorMin().y, 0, 0.001f);
  Press(KeyCode::D);
  EXPECT_EQ(page->scroll, 0);
}

TEST_F(Records, ScrollByTheirBar) {
  auto& tally = RunInventory::Instance()->record.killTally;
  for (const char* name : {"Gunner", "Runner", "Dart", "Mole", "Rotor", "Nest", "Burr", "Lid"})
    tally.push_back({name, 1});
  Open();
  for (int i = 0; i < 2; ++i) Press(KeyCode::D);
  const auto corners = RectTransform::Of(*page->listA.indicator)->WorldCorners();
  const auto pull = [&](float from, float to) {
    const auto at = [&](float part) {
      return Vector2(Vector3::Lerp(corners[1], corners[0], part));
    };
    InputEvents::PointMouse(at(from));
    world.Run(0.1f);
    InputEvents::Press(KeyCode::Mouse0);
    world.Run(0.1f);
    InputEvents::PointMouse(at(to));
    world.Run(0.1f);
    InputEvents::Release(KeyCode::Mouse0);
    world.Run(0.1f);
    return page->scroll;
  };
  ASSERT_EQ(page->listA.rows.size(), 8u);
  // With four of eight rows in view the handle covers half the bar. A pull by 0.25 is 0.25 * 8 = 2
  // rows, and one far past the end stops at 8 - 4 = 4.
  EXPECT_EQ(pull(0.4f, 0.41f), 0) << "he has only taken hold of it";
  EXPECT_EQ(pull(0.4f, 0.65f), 2);
  EXPECT_EQ(pull(0.5f, 1.5f), 4);
  EXPECT_EQ(pull(0.1f, 0.1f), 0) << "beside it";
}

}  // namespace
}  // namespace halvorn

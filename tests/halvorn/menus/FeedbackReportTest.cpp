/*
 * Fills a feedback report twice from the same form, first with no level and then with one, and
 * looks for the section on the run. Settings and the saved profile have to be in the report even
 * without a level.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "halvorn/menus/FeedbackReportFiller.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {
namespace {

TEST(FeedbackReportFiller, TellsOfTheRunOnlyInALevel) {
  World world;
  world.Create<SaveFiles>();
  const auto saves = world.Create<SaveManager>();
  saves->profile.currency = 42;
  const auto form = world.Spawn("menus/FeedbackForm")->GetComponent<FeedbackForm>();
  const auto filler = form->GetComponent<FeedbackReportFiller>();
  form->Open("Too dark");
  filler->FillReport();
  EXPECT_FALSE(form->report.FindSection("Run"));
  ASSERT_TRUE(form->report.FindSection("Settings"));
  // Asserted, not just expected, because the next line reads the first attachment.
  ASSERT_EQ(form->report.attachments.size(), 1u);
  EXPECT_NE(form->report.attachments[0].bytes.find("\"currency\": 42"), std::string::npos);

  ContentRoller choice;
  // A number that can be found again in the section's text.
  choice.seed = 1234;
  world.Create<LevelManager>();
  world.Create<RunMapManager>()->selectedChoice = &choice;
  form->Open("Still too dark");
  filler->FillReport();
  ASSERT_TRUE(form->report.FindSection("Run"));
  EXPECT_NE(form->report.FindSection("Run")->text.find("1234"), std::string::npos);
}

}  // namespace
}  // namespace halvorn

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"

namespace halvorn {
namespace {

class Captions : public testing::Test {
 protected:
  Captions() {
    panel = world.Create<OverlayCaptionPanel>();
    panel->lineText = world.Create<Label>();
    tracker = world.Create<FirstEncounterTracker>();
    told->lines.resize(2);
    told->lines[0].text = "Run!";
    told->lines[1].text = "Faster";
    told->lines[1].waitKey = "Ran";
  }

  World world;
  Ref<OverlayCaptionPanel> panel;
  Ref<FirstEncounterTracker> tracker;
  Ref<CaptionSequence> told = new CaptionSequence, next = new CaptionSequence;
};

TEST_F(Captions, TellLineByLineAndWaitForWhatThePlayerShouldDo) {
  tracker->Show(told, false, false);
  tracker->Show(next, false, false);
  world.Run(1.5f);
  EXPECT_EQ(panel->lineText->text, "Run!");
  world.Run(20);
  EXPECT_EQ(panel->lineText->text, "Faster");
  EXPECT_EQ(panel->sequence, told);

  FirstEncounterTracker::MarkSeen("Ran");
  world.Run(0.6f);
  EXPECT_EQ(panel->sequence, next);  // has no lines, and so is soon over
  world.Run(3);
  EXPECT_FALSE(panel->IsOverlayActive());
}

TEST_F(Captions, StandStillUnderAMenu) {
  tracker->Show(told, false, false);
  world.Run(1.5f);
  tracker->suspended = true;
  world.Run(20);
  EXPECT_EQ(panel->lineText->text, "Run!");
  tracker->suspended = false;
  world.Run(5);
  EXPECT_EQ(panel->lineText->text, "Faster");
}

}  // namespace
}  // namespace halvorn

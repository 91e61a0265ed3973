/*
 * Checks that queued captions wait for an open console and then reach the panel singly and in
 * order.
 */
#include "halvorn/start/PopupRequestQueue.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/services/Console.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"

namespace halvorn {
namespace {

TEST(PopupRequestQueue, ShowsOneCaptionAfterAnother) {
  World world;
  const auto panel = world.Create<OverlayCaptionPanel>();
  world.Create<FirstEncounterTracker>();
  const auto console = world.Create<Console>();
  const auto queue = world.Create<PopupRequestQueue>();
  const Ref<CaptionSequence> first = new CaptionSequence, second = new CaptionSequence;
  queue->entries = {first, second};

  // An open console holds the queue back without losing what waits in it: the first caption comes
  // after closing.
  console->SetOpen(true);
  world.Run(0.1f);
  EXPECT_FALSE(panel->IsOverlayActive());
  console->SetOpen(false);
  world.Run(0.1f);
  EXPECT_EQ(panel->sequence, first);
  // An empty panel is the sign that a caption is over, and the next one follows.
  panel->sequence = nullptr;
  world.Run(0.1f);
  EXPECT_EQ(panel->sequence, second);
}

}  // namespace
}  // namespace halvorn

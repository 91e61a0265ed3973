/*
 * Passes a caption sequence on to the overlay panel, clearing suspended first. The panel's
 * instance must exist by then.
 */
#include "halvorn/hud/FirstEncounterTracker.h"

#include "engine/scene/Describe.h"
#include "halvorn/hud/CaptionSequence.h"
#include "halvorn/hud/OverlayCaptionPanel.h"

namespace halvorn {

DESCRIBE(FirstEncounterTracker)

void FirstEncounterTracker::Show(Ref<CaptionSequence> sequence, bool pauseGame, bool force) {
  suspended = false;
  OverlayCaptionPanel::Instance()->ShowOverlay(sequence, pauseGame, force);
}

}  // namespace halvorn

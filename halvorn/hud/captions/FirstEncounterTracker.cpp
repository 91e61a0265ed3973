#include "halvorn/hud/captions/FirstEncounterTracker.h"

#include "engine/scene/Describe.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"

namespace halvorn {

DESCRIBE(FirstEncounterTracker)

void FirstEncounterTracker::Show(Ref<CaptionSequence> sequence, bool pauseGame, bool force) {
  suspended = false;
  OverlayCaptionPanel::Instance()->ShowOverlay(sequence, pauseGame, force);
}

}  // namespace halvorn

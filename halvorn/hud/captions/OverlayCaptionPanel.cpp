#include "halvorn/hud/captions/OverlayCaptionPanel.h"

#include "engine/scene/Describe.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/platform/CheatCommands.h"

namespace halvorn {

DESCRIBE(CaptionSequence)
DESCRIBE(OverlayCaptionPanel, FIELDS(plainMode, openTime))

void OverlayCaptionPanel::ShowOverlay(Ref<CaptionSequence> next, bool pauseGame, bool force) {
  if (CheatCommands::overlaysDisabled) return;
  if (next && (!sequence || pauseGame || force)) sequence = next;
}

}  // namespace halvorn

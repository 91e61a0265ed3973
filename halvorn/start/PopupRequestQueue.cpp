/*
 * Shows the captions of a scene one at a time. Start copies the entries into a queue of its own,
 * and Update hands the front one to the tracker whenever nothing else is in the way.
 */
#include "halvorn/start/PopupRequestQueue.h"

#include "engine/scene/Describe.h"
#include "engine/services/Console.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RewardDefinition.h"

namespace halvorn {

DESCRIBE(PopupRequestQueue,
         FIELDS(requestEnabled, entries, content, floorDefinition, depth, lead, seed))

void PopupRequestQueue::Start() {
  if (const auto panel = OverlayCaptionPanel::Instance()) {
    panel->plainMode = true;
    // Multiplies what the panel has, so this must happen once for each panel.
    panel->openTime *= 0.5f;
  }
  queue_ = entries;
}

void PopupRequestQueue::Update() {
  if (queue_.empty()) return;
  const auto panel = OverlayCaptionPanel::Instance();
  const auto tracker = FirstEncounterTracker::Instance();
  const auto console = Console::Instance();
  // The panel and the tracker must be there, while a missing console holds nothing up. Until then
  // the queue stays as it is and is tried again at the next Update.
  if (!panel || !tracker || panel->IsOverlayActive() || (console && console->IsOpen())) return;
  const Ref<CaptionSequence> next = queue_.front();
  queue_.erase(queue_.begin());
  tracker->Show(next);
}

}  // namespace halvorn

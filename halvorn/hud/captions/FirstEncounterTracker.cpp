#include "halvorn/hud/captions/FirstEncounterTracker.h"

#include <algorithm>

#include "engine/scene/Describe.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/platform/saves/SaveManager.h"

namespace halvorn {

DESCRIBE(FirstEncounterTracker)

void FirstEncounterTracker::Show(Ref<CaptionSequence> sequence, bool pauseGame, bool force) {
  suspended = false;
  OverlayCaptionPanel::Instance()->ShowOverlay(sequence, pauseGame, force);
}

bool FirstEncounterTracker::ShowOnce(Ref<CaptionSequence> sequence, bool force, bool pauseGame) {
  const auto saves = SaveManager::Instance();
  if (sequence && saves && std::ranges::count(saves->profile.seenEncounterNames, sequence->Name()))
    return false;
  Show(sequence, pauseGame, force);
  return true;
}

void FirstEncounterTracker::MarkSeen(std::string_view key) {
  const auto saves = SaveManager::Instance();
  if (saves && !std::ranges::count(saves->profile.seenEncounterNames, key))
    saves->profile.seenEncounterNames.emplace_back(key);
}

}  // namespace halvorn

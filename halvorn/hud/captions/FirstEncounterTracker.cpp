/*
 * Decides whether a caption is told at all, and hands it to the overlay panel. What is told once
 * or drawn from a list is checked against the profile of the player, and all ways to tell
 * something end in Show, which lifts any silence first. In the other direction MarkSeen spreads
 * what the player has done: to the list of marked keys, to listeners and to the panel.
 */
#include "halvorn/hud/captions/FirstEncounterTracker.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/scene/Describe.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/start/PopupRequestQueue.h"

namespace halvorn {

DESCRIBE(FirstEncounterTracker, CALLS(SetFlag, ClearFlag))

void FirstEncounterTracker::SetSilence(Ref<Behaviour> wanting, bool silent) {
  const auto tracker = Instance();
  if (!tracker) return;
  // Erased in either case, so that whoever asks twice for silence stands in the list once and can
  // take it back with one call.
  std::erase(tracker->wantSilence_, wanting);
  if (silent) tracker->wantSilence_.push_back(wanting);
}

/// Who wanted it may have died without taking that back. A curtain falls before one scene and lifts
/// before the next, which has a tracker of its own.
bool FirstEncounterTracker::IsSilent() const {
  if (const auto loader = SceneLoader::Instance(); loader && loader->IsCurtainDown()) return true;
  return std::ranges::any_of(wantSilence_, [](const auto& wanting) { return bool(wanting); });
}

void FirstEncounterTracker::Show(Ref<CaptionSequence> sequence, bool pauseGame, bool force) {
  ClearFlag();
  OverlayCaptionPanel::Instance()->ShowOverlay(sequence, pauseGame, force);
}

bool FirstEncounterTracker::ShowOnce(Ref<CaptionSequence> sequence, bool force, bool pauseGame) {
  if (HasSeen(sequence)) return false;
  // The two flags change places here: Show takes the pause first, ShowOnce the force.
  Show(sequence, pauseGame, force);
  return true;
}

void FirstEncounterTracker::Mention(Ref<CaptionSequence> sequence, bool waits) {
  if (Instance() && !Instance()->HasSeen(sequence)) Remind(sequence, waits);
}

void FirstEncounterTracker::Remind(Ref<CaptionSequence> sequence, bool waits) {
  // A scene that stands for itself tells its own, and the game hasn't told the rest yet.
  if (PopupRequestQueue::Exists() && !RunMapManager::Instance()) return;
  const auto panel = OverlayCaptionPanel::Instance();
  const auto tracker = Instance();
  // Shown without pause or force, so a caption that `waits` is queued by the panel while another
  // is told.
  if (tracker && sequence && panel && (waits || !panel->HasMoreToTell())) tracker->Show(sequence);
}

Ref<CaptionSequence> FirstEncounterTracker::FirstUnseen(
    const std::vector<Ref<CaptionSequence>>& list) const {
  const auto found = std::ranges::find_if(
      list, [&](const auto& sequence) { return sequence && !HasSeen(sequence); });
  return found != list.end() ? *found : Ref<CaptionSequence>();
}

void FirstEncounterTracker::ShowRandom(const std::vector<Ref<CaptionSequence>>& list,
                                       bool preferUnseen) {
  std::vector<Ref<CaptionSequence>> choice, unseen;
  for (const auto& sequence : list) {
    if (!sequence) continue;
    choice.push_back(sequence);
    if (!HasSeen(sequence)) unseen.push_back(sequence);
  }
  if (preferUnseen && !unseen.empty()) choice = unseen;
  if (choice.empty()) return;
  // Whoever has heard them all doesn't hear the same twice in a row.
  const auto last = std::ranges::find_first_of(told_, choice);
  // The newest told come first, so this is the latest that is still to choose from. With A, B, C
  // to choose and X, B, A told, B drops out. A list of one has to repeat itself.
  if (last != told_.end() && choice.size() > 1) std::erase(choice, *last);
  const auto next = choice[looks_.Range(0, choice.size())];
  std::erase(told_, next);
  told_.insert(told_.begin(), next);
  Show(next);
}

bool FirstEncounterTracker::HasSeen(Ref<CaptionSequence> sequence) const {
  const auto saves = SaveManager::Instance();
  if (!sequence || !saves) return false;
  // One that is being told counts as seen, or asking again in the meantime would queue it a second
  // time.
  const auto panel = OverlayCaptionPanel::Instance();
  const bool isTold = panel && panel->sequence == sequence && panel->CurrentLine();
  return isTold || saves->profile.HasSeen(sequence->Name());  // which learns of it at its end
}

void FirstEncounterTracker::MarkSeen(std::string_view key) {
  Log::Info(Text("The player knows: ", key));
  // Noted before the event is raised, so listeners already find the key in the list. The list
  // holds it once, but the event and the panel get each repetition.
  if (const auto tracker = Instance(); tracker && !std::ranges::count(tracker->markedKeys, key))
    tracker->markedKeys.emplace_back(key);
  KeySeen.Raise(std::string(key));
  if (const auto panel = OverlayCaptionPanel::Instance()) panel->ReportKey(key);
}

bool FirstEncounterTracker::IsCaptionPausing() {
  const auto panel = OverlayCaptionPanel::Instance();
  return panel && panel->PausesGame();
}

}  // namespace halvorn

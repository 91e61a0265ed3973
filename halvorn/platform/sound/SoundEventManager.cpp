/*
 * Posts sounds by name, at once or after a delay, and loads the banks that hold them. PostEvent is
 * the gate: it drops sounds while the menu's music has the first second to itself, and repeats
 * that come almost together. Delayed sounds wait in a list that Update goes through, and pass the
 * same gate when they are due. Start begins LoadBanks, which calls LoadBank for each name, in one
 * go or spread over frames.
 */
#include "halvorn/platform/sound/SoundEventManager.h"

#include <algorithm>

#include "engine/audio/AudioListener.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameSettings.h"

namespace halvorn {

DESCRIBE(SoundEventManager, FIELDS(bankNames, spreadBankLoading), CALLS(LoadBank))

/// Or there is silence, until somebody misses the sound. Some are the beginning of "Finch_Empty".
static std::string WhyNoEvent(const std::string& name) {
  if (!SoundEventManager::Instance()) return {};
  const std::string fault = SoundEngine::WhyNone(name);
  // A name passes if it is an event itself or becomes one with "_Empty" behind it, so "Finch" is
  // accepted for the sake of "Finch_Empty".
  return fault.empty() || SoundEngine::WhyNone(name + "_Empty").empty() ? std::string() : fault;
}
AT_START(NamesIn({"Sound", "Event", "eventName"}, &WhyNoEvent));

constexpr float kMenuHold = 1;  ///< seconds in which only the menu's music is heard

/// What begins again at once is heard as one: nine pellets on armour, two that fall together.
static bool HasJustBegun(std::string_view event, Ref<GameObject> on) {
  struct Begin {
    std::string event;
    Ref<GameObject> on;
    float time;
  };
  static Static<std::vector<Begin>> begins;
  constexpr float kAtOnce = 0.03f;  // seconds
  // Unscaled time, so that slowed game time doesn't stretch the window.
  const float now = Time::unscaledTime;
  std::erase_if(*begins, [now](const Begin& each) { return now - each.time >= kAtOnce; });
  // A repeat is swallowed only while the first still sounds. It isn't noted, so the window runs
  // from the first: of a long sound posted at 0, 0.02 and 0.04 s, the second is dropped and the
  // third begins anew.
  for (const Begin& each : *begins)
    if (each.on == on && each.event == event) return SoundEngine::IsPlaying(event, on);
  begins->push_back({std::string(event), on, now});
  return false;
}

void SoundEventManager::PostEvent(std::string_view event, Ref<GameObject> on) {
  if (!Instance() || event.empty()) return;
  // Stands before HasJustBegun, so that a sound dropped here isn't remembered as one that began.
  if (MainMenuController::soundHoldStart > Time::unscaledTime - kMenuHold) return;
  if (HasJustBegun(event, on)) return;
  SoundEngine::PostEvent(event, on);
  const auto cheats = CheatCommands::Instance();
  if (cheats && CheatCommands::soundEventDebug) cheats->ShowSoundEvent(event, on);
}

void SoundEventManager::PostEventDelayed(std::string_view event, float delay, Ref<GameObject> on) {
  if (!Instance() || event.empty()) return;
  if (!delay) return PostEvent(event, on);
  // The name is copied, since the view may not outlive the wait.
  Instance()->delayedEvents_.push_back({Time::time + delay, std::string(event), on});
}

void SoundEventManager::Start() {
  *Ears::walls = kSolidLayers;
  StartCoroutine(LoadBanks());
}

void SoundEventManager::Update() {
  // Backwards, so that erasing an entry doesn't make the loop skip the next. Of two that are due
  // in the same frame, the one added later is posted first.
  for (std::size_t i = delayedEvents_.size(); i-- > 0;) {
    if (Time::time <= delayedEvents_[i].time) continue;
    // Moved out before the erase, which would destroy the entry or put another in its place.
    const DelayedEvent due = std::move(delayedEvents_[i]);
    delayedEvents_.erase(delayedEvents_.begin() + i);
    // A reference to a vanished object tests false just like an empty one; the Id tells them
    // apart. Without it, such a sound would be heard everywhere instead of not at all.
    const bool hadObject = due.on.Id() != Ref<GameObject>().Id();  // silent once that is gone
    if (due.on || !hadObject) PostEvent(due.event, due.on);
  }
}

Routine SoundEventManager::LoadBanks() {
  // A copy, because bankNames may change while the routine waits for the next frame.
  const std::vector<std::string> names = bankNames;
  for (const std::string& name : names) {
    if (spreadBankLoading) co_await NextFrame();
    LoadBank(name);
  }
}

void SoundEventManager::LoadBank(std::string_view name) {
  if (name.empty() || std::count(loadedBanks_.begin(), loadedBanks_.end(), name)) return;
  const SoundResult result = SoundEngine::LoadBank(name);
  if (result == SoundResult::Success) {
    loadedBanks_.emplace_back(name);
    if (GameSettings::Debug().logSound) Log::Info(Text("Loaded the sound bank ", name));
  } else if (result != SoundResult::BankAlreadyLoaded) {
    Log::Error(Text("The sound bank ", name, " can't be loaded"));
  }
}

}  // namespace halvorn

/*
 * Turns what happens in the game into music events and sound states. Music goes through PlayMusic,
 * which remembers the event that plays and whether it was stopped, so that asking again for the
 * same one doesn't restart it. Fights and the last chance share one state group: BeginFight sets
 * it at once, EndFight only notes a time, and Update brings the calm back when that has passed.
 * While the last chance lasts it owns the group, and fights are merely remembered until
 * EndLastChance sets what fits by then.
 */
#include "halvorn/platform/sound/AudioStateController.h"

#include "engine/audio/SoundEngine.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(AudioStateController,
         FIELDS(musicMenuEvent, musicStartEvent, musicLevelEvent, musicAlternateEvent,
                musicEndEvent, stopAllEvent, pauseEvent, resumeEvent, stateGroup, engagedValue,
                restoredValue, overrideValue, stateRestoreDelay, panelStateGroup, panelStateValue,
                eventListA, eventListB))

namespace {

constexpr std::string_view kPendingMusic = "Music_Duel";
const std::string kNormal = "None", kPlayerGroup = "Player", kAway = "Away";
const std::string kAreaGroup = "Area", kInside = "Inside";

void LogSound(const std::string& text) {
  if (GameSettings::Debug().logSound) Log::Info(text);
}

}  // namespace

void AudioStateController::PlayMusic(std::string_view event) {
  // Comes before the test for the same event, so that asking for the music that is already chosen
  // still ends a pause.
  if (soundPaused_) SetPaused(false);
  if (event == currentMusic_ && !musicStopped_) return;
  musicStopped_ = false;
  LogSound(Text("Music: ", event));
  currentMusic_ = event;
  // Goes straight to SoundEngine, so the menu's hold and the filter for repeats in
  // SoundEventManager don't touch music.
  if (!event.empty()) SoundEngine::PostEvent(event, gameObject);
}

std::string_view AudioStateController::LevelMusic() const {
  const auto level = LevelManager::Instance();
  return level && !level->musicEvent.empty() ? level->musicEvent : musicLevelEvent;
}

void AudioStateController::PlayMenuMusic() {
  levelMusicStarted = false;  // whoever left a level may go straight into another
  PlayMusic(musicMenuEvent);
}

void AudioStateController::PrepareLevelMusic() { SoundEngine::Prepare(LevelMusic()); }

void AudioStateController::PlayLevelMusic() {
  // Later calls do nothing until PlayMenuMusic, PlayMusicAndReset or StopAndPause clears the flag.
  if (std::exchange(levelMusicStarted, true)) return;
  PlayMusic(LevelMusic());
  engaged_ = false;
}

void AudioStateController::PlayPendingMusic() {
  if (levelMusicStarted) PlayMusic(kPendingMusic);
}

void AudioStateController::EndPendingMusic() {
  // If other music was chosen in the meantime, it is left alone.
  if (currentMusic_ == kPendingMusic) PlayMusic(LevelMusic());
}

void AudioStateController::PlayMusicAndReset() {
  levelMusicStarted = false;
  PlayMusic(musicStartEvent);
  engaged_ = false;
  initial_ = true;
}

void AudioStateController::PlayEndMusic() {
  PlayMusic(musicEndEvent);
  engaged_ = false;
}

void AudioStateController::SetPaused(bool paused) {
  soundPaused_ = paused;
  SoundEventManager::PostEvent(paused ? pauseEvent : resumeEvent, gameObject);
}

void AudioStateController::StopAndPause() {
  levelMusicStarted = false;
  SoundEventManager::PostEvent(stopAllEvent);
  // The name in currentMusic_ stays, so without this flag PlayMusic would take the same event for
  // one that still plays and keep silent.
  musicStopped_ = true;
  SetPaused(true);
  engaged_ = false;
  initial_ = true;
}

void AudioStateController::BeginFight() {
  // After a reset `initial_` lets the first call through whatever `engaged_` says.
  if (engaged_ && !initial_) return;
  engaged_ = true;
  initial_ = false;
  // The fight is remembered above, but the state is left to EndLastChance.
  if (overridden_) return;
  // A new fight within the delay cancels the calm that was due, so the music doesn't drop in
  // between.
  pendingRestoreTime_ = 0;
  SetState(stateGroup, engagedValue);
}

void AudioStateController::EndFight() {
  if (!engaged_ && !initial_) return;
  engaged_ = initial_ = false;
  // With the delay of 1.25, a fight that ends at 10 s turns calm in the first frame later than
  // 11.25 s.
  if (!overridden_) pendingRestoreTime_ = Time::time + stateRestoreDelay;
}

void AudioStateController::Update() {
  if (!pendingRestoreTime_ || overridden_ || Time::time <= pendingRestoreTime_) return;
  pendingRestoreTime_ = 0;
  ApplyRestoredState();
}

void AudioStateController::ApplyRestoredState() { SetState(stateGroup, restoredValue); }

void AudioStateController::BeginLastChance() {
  if (std::exchange(overridden_, true)) return;
  SetState(stateGroup, overrideValue);
}

void AudioStateController::EndLastChance() {
  if (!std::exchange(overridden_, false)) return;
  pendingRestoreTime_ = 0;
  // No delay here: if the fight ended during the last chance, the calm comes at once. A time noted
  // before it is dropped, as it would only set the same again or break into a fight.
  SetState(stateGroup, engaged_ ? engagedValue : restoredValue);
}

void AudioStateController::BeginCaption() { SetState(panelStateGroup, panelStateValue); }
void AudioStateController::EndCaption() { SetState(panelStateGroup, kNormal); }

void AudioStateController::EnterPlay() {
  SetState(kPlayerGroup, kNormal);
  PostEvents(eventListA);
}

void AudioStateController::LeavePlay() {
  SetState(kPlayerGroup, kAway);
  PostEvents(eventListB);
}

void AudioStateController::SetInside(bool inside) {
  SetState(kAreaGroup, inside ? kInside : kNormal);
}

void AudioStateController::SetState(const std::string& group, const std::string& value) {
  // An empty name switches the state change off.
  if (group.empty() || value.empty()) return;
  LogSound(Text("Sound state: ", group, "/", value));
  SoundEngine::SetState(group, value);
}

void AudioStateController::PostEvents(const std::vector<std::string>& events) {
  for (const std::string& event : events) {
    if (event.empty()) continue;
    LogSound(Text("Sound event: ", event));
    SoundEngine::PostEvent(event, gameObject);
  }
}

}  // namespace halvorn

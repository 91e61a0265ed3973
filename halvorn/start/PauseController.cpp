/*
 * Keeps two lists, of who wants the player paused and of who wants time slowed, and turns them
 * into the player's paused flag and the time scale. A new pauser takes effect at once through
 * PausePlayer; the other changes go through Apply, which works out the result afresh from both
 * lists. Losing the focus counts as a pauser too, with the controller itself in the list. Update
 * drops askers that have died, so that a forgotten request can't hold the game up.
 */
#include "halvorn/start/PauseController.h"

#include <algorithm>

#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "halvorn/core/LoadingTaskQueue.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(PauseController)

void PauseController::Awake() {
  SingletonBehaviour::Awake();
  // Apply stops early while a scene loads, so it has to run again afterwards to bring in what was
  // asked for meanwhile.
  LoadingTaskQueue::LoadingFinished.AddListener(Bind<&PauseController::Apply>(this));
}

void PauseController::AddPauser(Ref<Behaviour> pauser) {
  // Each pauser is listed once, so a single RemovePauser takes back any number of calls.
  if (std::count(pausers_.begin(), pausers_.end(), pauser)) return;
  pausers_.push_back(pauser);
  PausePlayer();
}

void PauseController::RemovePauser(Ref<Behaviour> pauser) {
  std::erase(pausers_, pauser);
  Apply();
}

void PauseController::ClearPausers() {
  pausers_.clear();
  if (!Application::isFocused) pausers_.push_back(this);  // he is still away
  Apply();
}

void PauseController::SetNormalTimeScale(float scale) {
  normalTimeScale_ = scale;
  Apply();
}

// The asker's earlier wish goes first, so each has one at most. From 1 upwards nothing is stored:
// a wish can't speed time up.
void PauseController::SlowTime(Ref<Behaviour> wanting, float scale) {
  std::erase_if(slowers_, [&](const auto& it) { return it.first == wanting; });
  if (scale < 1) slowers_.emplace_back(wanting, scale);
  Apply();
}

void PauseController::OnApplicationFocus(bool focused) {
  if (focused)
    RemovePauser(this);
  else
    AddPauser(this);
}

void PauseController::Apply() {
  const auto loader = SceneLoader::Instance();
  if (loader && loader->isLoading && !loader->isSceneReady) {
    PausePlayer();
    Time::timeScale = 0;
    return;
  }
  ForgetTheDead();
  float scale = normalTimeScale_;
  // With a normal scale of 1 and wishes for 0.5 and 0.2, time goes at 0.2.
  for (const auto& [wanting, wanted] : slowers_) scale = std::min(scale, wanted);
  const bool isPaused = !pausers_.empty() && TimeScaleUtility::IsPaused();
  if (scale == 0 || isPaused) Time::timeScale = 0;  // what has loaded meanwhile lets it go on
  // While anyone still wants a pause, the player stays paused and a slower scale waits for the
  // last of them to go.
  if (scale == 0 || !pausers_.empty()) return;
  if (IsPlayerPaused()) {
    const auto player = PlayerCharacter::Instance();
    player->hub->Paused.Set(false);
    player->ReleaseTriggers();  // what he still presses was meant for what has paused him
    if (GameSettings::Debug().logPlayer) Log::Info("The player goes on");
  }
  TimeScaleUtility::SetPaused(false);  // the player who paused it may be gone
  TimeScaleUtility::SetTimeScale(scale);
}

/// Who asked for something may have died without taking it back.
void PauseController::ForgetTheDead() {
  std::erase(pausers_, nullptr);
  std::erase_if(slowers_, [](const auto& slower) { return !slower.first; });
}

void PauseController::Update() {
  const auto count = pausers_.size() + slowers_.size();
  ForgetTheDead();
  // Forgetting only removes, so a different sum means that somebody has died and the result may
  // have changed.
  if (pausers_.size() + slowers_.size() != count) Apply();
}

void PauseController::PausePlayer() {
  const auto player = PlayerCharacter::Instance();
  if (player && !IsPlayerPaused()) player->hub->Paused.Set(true);
}

bool PauseController::IsPlayerPaused() {
  const auto player = PlayerCharacter::Instance();
  return player && player->hub->Paused.Get();
}

}  // namespace halvorn

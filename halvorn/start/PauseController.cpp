#include "halvorn/start/PauseController.h"

#include <algorithm>

#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(PauseController)

void PauseController::AddPauser(Ref<Behaviour> pauser) {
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
  std::erase_if(pausers_, [](const auto& pauser) { return !pauser; });
  if (!pausers_.empty()) return;
  if (IsPlayerPaused()) {
    PlayerCharacter::Instance()->hub->Paused.Set(false);
    if (GameSettings::Debug().logPlayer) Log::Info("The player goes on");
  }
  TimeScaleUtility::SetPaused(false);  // the player who paused it may be gone
  TimeScaleUtility::SetTimeScale(normalTimeScale_);
}

/// Who asked for a pause may have died without taking it back.
void PauseController::Update() {
  if (std::any_of(pausers_.begin(), pausers_.end(), [](const auto& it) { return !it; })) Apply();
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

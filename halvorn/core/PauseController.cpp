/*
 * Gives the game its normal time scale back once nobody pauses it any more, and holds time at 0
 * while a scene loads; removing a pauser or changing the scale settles this anew in Apply.
 */
#include "halvorn/core/PauseController.h"

#include <algorithm>

#include "engine/scene/Describe.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/util/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(PauseController)

void PauseController::AddPauser(Ref<Behaviour> pauser) {
  // A pauser is listed once however often it is added, so one RemovePauser is enough.
  if (std::count(pausers_.begin(), pausers_.end(), pauser)) return;
  pausers_.push_back(pauser);
}

void PauseController::RemovePauser(Ref<Behaviour> pauser) {
  std::erase(pausers_, pauser);
  Apply();
}

void PauseController::ClearPausers() {
  pausers_.clear();
  Apply();
}

void PauseController::SetNormalTimeScale(float scale) {
  normalTimeScale_ = scale;
  Apply();
}

void PauseController::Apply() {
  const auto loader = SceneLoader::Instance();
  if (loader && loader->isLoading && !loader->sceneActivated) {
    Time::timeScale = 0;
    return;
  }
  // Pausers that were destroyed without RemovePauser would otherwise keep the normal scale from
  // coming back.
  std::erase_if(pausers_, [](const auto& pauser) { return !pauser; });
  if (!pausers_.empty()) return;
  TimeScaleUtility::SetTimeScale(normalTimeScale_);
}

}  // namespace halvorn

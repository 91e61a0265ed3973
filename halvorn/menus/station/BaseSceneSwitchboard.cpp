#include "halvorn/menus/station/BaseSceneSwitchboard.h"

#include "engine/scene/Describe.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(BaseSceneSwitchboard, FIELDS(levelProbes, boardProbes, introductionHidden))

static void Switch(const std::vector<Ref<AimProbe>>& probes, bool on) {
  for (AimProbe& probe : Alive(probes))
    if (probe.enabled() != on) probe.SetEnabled(on);
}

void BaseSceneSwitchboard::Start() {
  PlayerCharacter::FlowStepReached.AddListener(Bind<&BaseSceneSwitchboard::OnLevelReached>(this));
}

/// New players have one from the start, but the lift has to take them there.
bool BaseSceneSwitchboard::IsLevelActive() const {
  const auto map = RunMapManager::Instance();
  const auto level = LevelManager::Instance();
  return map && map->selectedChoice && !(level && level->IsLevelOver()) &&
         (reached_ || !PresentationSequencer::IsSpecialLevelKind());
}

void BaseSceneSwitchboard::Update() {
  const bool isIntroduction = PresentationSequencer::IsSpecialLevelKind();
  const auto board = RunResultsPresenter::Instance();
  Switch(levelProbes, IsLevelActive());
  Switch(boardProbes, !isIntroduction && !(board && board->IsShown()));
  for (GameObject& object : Alive(introductionHidden)) object.SetActive(!isIntroduction);
}

}  // namespace halvorn

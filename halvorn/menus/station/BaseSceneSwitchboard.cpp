/*
 * Decides in each frame which probes and objects of the base and the level are on. Events from the
 * player set the mode, and Update applies it together with the state of the run map, the
 * introduction and the results board.
 */
#include "halvorn/menus/station/BaseSceneSwitchboard.h"

#include "engine/scene/Describe.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(BaseSceneSwitchboard,
         FIELDS(levelProbes, boardProbes, levelObjects, baseObjects, holdBehaviour, playerModeGroup,
                groupA, groupB, groupC, introductionHidden),
         CALLS(DisableGroups, EnableGroups))

template <class T>
static void Switch(const std::vector<Ref<T>>& all, bool on) {
  // Only behaviours whose state differs are touched, so calling this in each frame does not set
  // them again.
  for (T& each : Alive(all))
    if (each.enabled() != on) each.SetEnabled(on);
}

void BaseSceneSwitchboard::Start() {
  PlayerCharacter::FlowStepReached.AddListener(Bind<&BaseSceneSwitchboard::OnLevelReached>(this));
  PlayerCharacter::StationEntered.AddListener(Bind<&BaseSceneSwitchboard::OnStationEntered>(this));
}

void BaseSceneSwitchboard::OnLevelReached() {
  // The mode lasts only while IsLevelActive holds; otherwise the next Update sets it back to None.
  reached_ = true;
  mode_ = Mode::Level;
}

void BaseSceneSwitchboard::SwitchGroups(bool on) {
  for (const auto* group : {&groupC, &groupA, &groupB}) Switch(*group, on);
}

bool BaseSceneSwitchboard::HasCome() const {
  // In the special level kind the level counts only once it has been reached; in others it counts
  // at once.
  return reached_ || !PresentationSequencer::IsSpecialLevelKind();
}

bool BaseSceneSwitchboard::IsLevelActive() const {
  const auto map = RunMapManager::Instance();
  return map && map->selectedChoice && !LevelManager::IsLevelOver() && HasCome();
}

void BaseSceneSwitchboard::Update() {
  const bool isIntroduction = PresentationSequencer::IsSpecialLevelKind();
  const auto board = RunResultsPresenter::Instance();
  const bool isLevelActive = IsLevelActive();
  Switch(levelProbes, isLevelActive);
  if (!isLevelActive) mode_ = Mode::None;  // until the lift has come to the next one
  for (GameObject& object : Alive(levelObjects)) object.SetActive(mode_ == Mode::Level);
  for (GameObject& object : Alive(baseObjects)) object.SetActive(mode_ == Mode::Base);
  Switch(boardProbes, !isIntroduction && !(board && board->IsShown()));
  for (GameObject& object : Alive(introductionHidden)) object.SetActive(!isIntroduction);
  const auto player = PlayerCharacter::Instance();
  const bool inPlayerMode = player && player->runMode && !isIntroduction;
  // Unlike the groups above, this one is switched only when the mode changes. The exchange stores
  // the new value and gives the old one to compare.
  if (std::exchange(inPlayerMode_, inPlayerMode) != inPlayerMode)
    Switch(playerModeGroup, inPlayerMode);
}

}  // namespace halvorn

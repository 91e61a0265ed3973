#include "halvorn/menus/pages/RunStartPage.h"

#include "engine/scene/Describe.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/FloorDefinition.h"
#include "halvorn/run/RewardDefinition.h"

namespace halvorn {

DESCRIBE(RunStartPage, FIELDS(nextPage), CALLS(SelectSecond, StartRun))

void RunStartPage::SelectSecond(Ref<FloorDefinition> floor) {
  chosenFloor = floor;
  nextPage->Open();
}

void RunStartPage::StartRun(Ref<RewardDefinition> place) {
  chosenPlace = place;
  isPending = true;
  SaveManager::Instance()->SetRunAside();
  SceneLoader::Instance()->LoadScene(MainMenuController::GameScene, true);
}

void RunStartPage::Back() {
  GameplayMenuPage::Back();
  chosenPlace = nullptr;
  chosenFloor = nullptr;
}

}  // namespace halvorn

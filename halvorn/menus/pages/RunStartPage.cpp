/*
 * Fills the choice texts with floors or places, remembers what was chosen in static fields, and
 * loads the game scene once a place is picked. The statics outlive the page, so the loaded scene
 * can read them; leaving without starting clears the choice.
 */
#include "halvorn/menus/pages/RunStartPage.h"

#include <algorithm>

#include "engine/base/Language.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/SceneRow.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RewardDefinition.h"

namespace halvorn {

DESCRIBE(RunStartPage, FIELDS(choices, floors, places, nextPage), CALLS(SelectSecond, StartRun))
AT_START(GoTogether("RunStartPage", {"choices", "floors", "places"}));

void RunStartPage::Open() {
  for (std::size_t i = 0; i < std::min(floors.size(), choices.size()); ++i)
    choices[i]->text = Format(Localizer::Translate("Floor {0}"), floors[i]->depth);
  // Runs after the floors, so where both lists are filled the texts of the places win.
  for (std::size_t i = 0; i < std::min(places.size(), choices.size()); ++i)
    choices[i]->text = Text(places[i]->Title(), "\n<size=24>", places[i]->Description(), "</size>");
  GameplayMenuPage::Open();
}

void RunStartPage::SelectSecond(int floor) {
  // at() throws on an index outside the list, before the next page opens.
  chosenFloor = floors.at(floor);
  nextPage->Open();
}

void RunStartPage::StartRun(int place) {
  chosenPlace = places.at(place);
  // Must be set before the scene is loaded: Leave looks at it, and would otherwise forget the
  // chosen place and floor.
  isPending = true;
  SoundLibrary::PlayMenuOpen();
  SceneRow::KeepWayIn();
  SaveManager::Instance()->SetRunAside();
  SceneLoader::Instance()->LoadScene(MainMenuController::GameScene, true);
}

void RunStartPage::Leave() {
  if (*isPending) return;  // he is on his way
  GameplayMenuPage::Leave();
  chosenPlace = nullptr;
  chosenFloor = nullptr;
}

}  // namespace halvorn

#include "halvorn/menus/MainMenuController.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/sound/AudioStateController.h"

namespace halvorn {

DESCRIBE(MainMenuController, FIELDS(consoleButtonA, consoleButtonB))

void MainMenuController::Start() {
  soundHoldStart = Time::unscaledTime;
  if (const auto music = AudioStateController::Instance()) music->PlayMenuMusic();
  RefreshButtons();
}

void MainMenuController::RefreshButtons() {
  if (consoleButtonA) consoleButtonA->SetActive(CheatCommands::menuButtonAShown);
  if (consoleButtonB) consoleButtonB->SetActive(CheatCommands::menuButtonBShown);
}

}  // namespace halvorn

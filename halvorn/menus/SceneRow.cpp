#include "halvorn/menus/SceneRow.h"

#include "engine/base/Language.h"
#include "engine/graphics/Screen.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Gui.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/util/objects/FrameworkUtility.h"

namespace halvorn {

DESCRIBE(SceneRow, FIELDS(scene), CALLS(Open))
DESCRIBE(SceneExit)

void SceneRow::Awake() { gameObject->SetActive(SceneManager::Exists(scene)); }

void SceneRow::Open() {
  SaveManager::Instance()->SetRunAside();  // what happens there is no part of it
  SceneLoader::Instance()->LoadScene(scene, false);
}

void SceneExit::Start() { FrameworkUtility::SetCursorLocked(false); }

void SceneExit::Update() {
  const bool leaves =
      InputManager::Instance()
          ? !InputManager::IsConsoleOpen() && InputManager::GetButtonDown(InputActionId::Back)
          : Input::GetKeyDown(KeyCode::Escape);
  if (leaves) MainMenuController::ReturnToMainMenu();
}

/// In the lower right corner, which they leave free.
void SceneExit::OnGUI() {
  if (CheatCommands::uiHidden) return;
  constexpr float kWidth = 190, kHeight = 22, kMargin = 4;  // pixels
  const Rect place{static_cast<float>(Screen::width()) - kWidth - kMargin,
                   static_cast<float>(Screen::height()) - kHeight - kMargin, kWidth, kHeight};
  const std::string key = Localizer::Translate("ESCAPE");
  if (GUI::Button(place, Text(key, "  ", Localizer::Translate("To the menu"))))
    MainMenuController::ReturnToMainMenu();
}

}  // namespace halvorn

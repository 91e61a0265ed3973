#include "halvorn/menus/SceneRow.h"

#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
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

}  // namespace halvorn

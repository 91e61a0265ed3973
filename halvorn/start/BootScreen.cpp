#include "halvorn/start/BootScreen.h"

#include "engine/input/InputKit.h"
#include "engine/scene/Describe.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/platform/GameSettings.h"

namespace halvorn {

DESCRIBE(BootScreen)

void BootScreen::LoadNextScene() {
  SceneManager::LoadScene(GameSettings::Instance()->menuSceneName);
}

void BootScreen::Start() {
  confirmPlayer_ = InputKit::Player();
  Log::Info("Waiting for the player");
}

void BootScreen::Update() {
  if (confirmPlayer_ && confirmPlayer_->GetButtonDown("Confirm")) LoadNextScene();
}

}  // namespace halvorn

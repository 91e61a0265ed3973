/*
 * Remembers the input player, has the meshes built ahead, and then asks in each frame for Confirm,
 * which loads the menu scene named in the settings.
 */
#include "halvorn/start/BootScreen.h"

#include "engine/graphics/shapes/recipes/MeshRecipe.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Describe.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/platform/GameSettings.h"

namespace halvorn {

DESCRIBE(BootScreen)

void BootScreen::LoadNextScene() {
  SceneManager::LoadScene(GameSettings::Instance()->menuSceneName);
}

void BootScreen::Start() {
  confirmPlayer_ = InputKit::Player();
  Log::Info("Waiting for the player");
  BuildMeshesAhead();
}

void BootScreen::Update() {
  const auto loader = SceneLoader::Instance();
  // Comes before the button is read, so a press during loading requests no second scene.
  if (loader && loader->isLoading) return;  // he is on his way
  if (confirmPlayer_ && confirmPlayer_->GetButtonDown("Confirm")) LoadNextScene();
}

}  // namespace halvorn

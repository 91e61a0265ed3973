/*
 * Instantiates the loader prefab on waking unless a scene loader already exists, so the later
 * button call finds one to change scenes with, showing no progress bar.
 */
#include "halvorn/menus/SceneLoaderSpawner.h"

#include "engine/scene/Describe.h"
#include "halvorn/menus/SceneLoader.h"

namespace halvorn {

DESCRIBE(SceneLoaderSpawner, FIELDS(loaderPrefab, sceneName), CALLS(LoadTargetScene))

void SceneLoaderSpawner::Awake() {
  if (!SceneLoader::Instance()) SpawnLoader();
}

Ref<SceneLoader> SceneLoaderSpawner::SpawnLoader() { return Instantiate(loaderPrefab); }

void SceneLoaderSpawner::LoadTargetScene() { SceneLoader::Instance()->LoadScene(sceneName, false); }

}  // namespace halvorn

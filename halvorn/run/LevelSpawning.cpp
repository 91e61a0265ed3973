#include "halvorn/run/LevelManager.h"

// How a level is filled while it is built, and who in it is awake.

namespace halvorn {

void LevelManager::UpdateRoomActivation() {}
void LevelManager::RegisterObject(Ref<StunnableBody>) {}
void LevelManager::UnregisterObject(Ref<StunnableBody>) {}
Ref<StunnableBody> LevelManager::SpawnActor(Ref<ModuleIdentity>) { return {}; }
Ref<StunnableBody> LevelManager::SpawnAtMountPoint(Ref<ModuleIdentity>, Ref<MountSpawnPoint>) {
  return {};
}
Ref<GameObject> LevelManager::SpawnCategoryObject(Ref<GameObject>, int, Ref<SpatialGridTag>) {
  return {};
}
void LevelManager::SpawnCategory(int, Ref<GameObject>, int, float, bool) {}

}  // namespace halvorn

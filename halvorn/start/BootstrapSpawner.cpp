/*
 * Makes the bootstrap prefab only where no GameBootstrap is there yet, and remembers having done
 * so; the extra prefabs follow in either case.
 */
#include "halvorn/start/BootstrapSpawner.h"

#include "engine/scene/Describe.h"
#include "halvorn/start/GameBootstrap.h"

namespace halvorn {

DESCRIBE(BootstrapSpawner, FIELDS(bootstrapPrefab, extraPrefabs))

void BootstrapSpawner::Awake() {
  if (!GameBootstrap::Instance()) {
    hasStartedGame_ = true;
    Instantiate(bootstrapPrefab);
  }
  for (const Ref<GameObject>& prefab : extraPrefabs) {
    Log::Guard("A prefab of the scene's start is missing", this, [&] { Instantiate(prefab); });
  }
  SingletonBehaviour::Awake();
}

}  // namespace halvorn

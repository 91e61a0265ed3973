#include "halvorn/util/scenery/PooledGroupSpawner.h"

#include "engine/scene/Describe.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(PooledGroupSpawner, FIELDS(groupPrefab, groupCount), MUST_HAVE(groupPrefab))

void PooledGroupSpawner::Start() {
  for (int i = 0; i < groupCount; ++i)
    ObjectPool::SpawnAt(groupPrefab, transform->Position(), groupPrefab->transform->Rotation());
  Destroy(gameObject);
}

}  // namespace halvorn

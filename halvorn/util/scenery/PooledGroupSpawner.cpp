/*
 * At its start it spawns the instances at its own position, turned as the prefab is, and then
 * destroys its own object.
 */
#include "halvorn/util/scenery/PooledGroupSpawner.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(PooledGroupSpawner, FIELDS(groupPrefab, groupCount), MUST_HAVE(groupPrefab, groupCount))

void PooledGroupSpawner::Start() {
  constexpr int kMost = 100;  // at once; with a million the game would stand still
  if (groupCount > kMost)
    Log::Error(Text("groupCount goes up to ", kMost, ", not to ", groupCount), this);
  // A larger count is reported and cut, so 250 gives 100; zero or less gives none.
  for (int i = 0; i < std::min(groupCount, kMost); ++i)
    ObjectPool::SpawnAt(groupPrefab, transform->Position(), groupPrefab->transform->Rotation());
  Destroy(gameObject);
}

}  // namespace halvorn

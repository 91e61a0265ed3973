/*
 * Answers the named spawn and despawn events with copies that are reused, in one pool for each
 * prefab name. Spawn takes the first waiting copy and, if there is none, makes one or ends the
 * oldest use. Despawn finds the use by the object's name and passes it to End, at once or through
 * a timer. What no pool here knows is destroyed, taken in or left to ObjectPool.
 */
#include "halvorn/util/pools/FrameworkPool.h"

#include <algorithm>

#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/core/TimerScheduler.h"
#include "halvorn/core/Words.h"
#include "halvorn/core/events/NamedEventRegistry.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/pools/PooledObject.h"

namespace halvorn {

RECORD(PreloadEntry, prefab, count)
DESCRIBE(FrameworkPool,
         FIELDS(maxInstancesPerName, createPoolsOnDespawn, excludedPrefabs, preloadEntries))

void FrameworkPool::OnEnable() {
  NamedEventRegistry::Subscribe<SpawnEvent>(EventNames::kSpawn, Bind<&FrameworkPool::Spawn>(this));
  NamedEventRegistry::Subscribe<DespawnEvent>(EventNames::kDespawn,
                                              Bind<&FrameworkPool::Despawn>(this));
}

void FrameworkPool::Start() {
  for (const PreloadEntry& entry : preloadEntries)
    for (int i = 0; i < entry.count && entry.prefab; ++i)
      Preload(pools_[entry.prefab->Name()], entry.prefab);
}

void FrameworkPool::OnDisable() {
  NamedEventRegistry::Unsubscribe<SpawnEvent>(EventNames::kSpawn,
                                              Bind<&FrameworkPool::Spawn>(this));
  NamedEventRegistry::Unsubscribe<DespawnEvent>(EventNames::kDespawn,
                                                Bind<&FrameworkPool::Despawn>(this));
}

bool FrameworkPool::IsExcluded(const GameObject& object) const {
  // Goes by names, so it knows plain instances as well as the prefab: an entry "Shot" fits "Shot"
  // and "Shot(Clone)", but not "Shot2".
  return std::any_of(excludedPrefabs.begin(), excludedPrefabs.end(), [&](const auto& prefab) {
    return prefab &&
           (object.Name() == prefab->Name() || object.Name() == prefab->Name() + "(Clone)");
  });
}

bool FrameworkPool::IsPreloaded(const std::string& name) const {
  return std::any_of(preloadEntries.begin(), preloadEntries.end(), [&](const PreloadEntry& entry) {
    return entry.prefab && entry.prefab->Name() == name;
  });
}

void FrameworkPool::Preload(Pool& pool, Ref<GameObject> prefab) {
  const auto copy = Instantiate(prefab);
  // Despawn looks up the pool by the object's name, so the copy must have exactly the prefab's.
  copy->SetName(prefab->Name());
  copy->transform->SetParent(transform);
  copy->SetActive(false);
  pool.available.push_back(copy);
}

Ref<GameObject> FrameworkPool::Spawn(Ref<GameObject> prefab, Vector3 position,
                                     Quaternion rotation) {
  if (IsExcluded(*prefab)) return Instantiate(prefab, position, rotation);
  Pool& pool = pools_[prefab->Name()];
  // Objects destroyed elsewhere go first, or they would count against the limit or be handed out
  // dead.
  std::erase(pool.available, nullptr);
  std::erase_if(pool.inUse, [](const Use& use) { return !use.object; });

  if (pool.available.empty()) {
    const int count = static_cast<int>(pool.inUse.size());
    // With a limit of 25 and 24 in use, a 25th is made; the next spawn ends the oldest use
    // instead. A preloaded name doesn't grow, but a pool with nothing in use makes one whatever
    // the limit.
    if (count == 0 || (count < maxInstancesPerName && !IsPreloaded(prefab->Name())))
      Preload(pool, prefab);
    else
      End(pool.inUse.front());
  }
  const Ref<GameObject> object = pool.available.front();
  pool.available.erase(pool.available.begin());
  pool.inUse.push_back({&pool, object, ++lastUse_});
  object->transform->SetPositionAndRotation(position, rotation);
  object->SetActive(true);
  return object;
}

void FrameworkPool::Despawn(Ref<GameObject> object, float delay) {
  if (!object) return;
  const auto pool = pools_.find(object->Name());
  if (pool != pools_.end()) {
    if (std::ranges::count(pool->second.available, object)) return;  // it has ended already
    for (const Use& use : pool->second.inUse) {
      if (use.object != object) continue;
      if (delay <= 0) return End(use);
      // The timer gets the use, not just the object: if use 5 ends early and the object goes out
      // again as use 8, End finds no use 5 and leaves it alone.
      return TimerScheduler::ScheduleWithArgument(delay, Bind<&FrameworkPool::End>(this), use);
    }
  }
  if (delay > 0) return Destroy(object, delay);
  const std::string name = TextFormat::StripMarker(object->Name());
  const bool isTakenIn = createPoolsOnDespawn && !pools_.contains(name) && !IsExcluded(*object) &&
                         !object->GetComponent<PooledObject>();
  if (!isTakenIn) return ObjectPool::End(object);
  object->SetName(name);
  Pool& own = pools_[name];
  // End accepts only a listed use, so the newcomer gets one first.
  own.inUse.push_back({&own, object, ++lastUse_});
  End(Use(own.inUse.back()));
}

// Takes a copy, since callers pass elements of inUse, which the erase below removes.
void FrameworkPool::End(Use use) {
  if (!use.object) return;
  if (std::erase(use.pool->inUse, use) == 0) return;  // it serves somebody else by now
  use.object->transform->SetParent(transform);
  use.object->SetActive(false);
  use.pool->available.push_back(use.object);
}

}  // namespace halvorn

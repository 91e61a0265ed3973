/*
 * Three ways to put copies of prefabs into the scene: one at the start, one drawn by weight after
 * a delay, or one at each of several points in turn. Their state is set anew when the pool hands
 * them out again, through OnSpawned.
 */
#include "halvorn/effects/debris/DebrisSpawners.h"

#include <utility>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

RECORD(WeightedDebris, prefab, weight, keepPrefabPose)
DESCRIBE(DebrisSpawner, FIELDS(prefab), MUST_HAVE(prefab))
DESCRIBE(WeightedDebrisSpawner, FIELDS(delay, entries, effectPrefab, destroyTarget),
         MUST_HAVE(entries))
DESCRIBE(RandomPointSpawner, FIELDS(prefab, spawnPoints, interval, startDelay),
         MUST_HAVE(prefab, spawnPoints))

void DebrisSpawner::Start() {
  // What makes more of its own kind would never end.
  if (!prefab || prefab->GetComponentInChildren<DebrisSpawner>(true)) return;
  // Size and place are set while the copy hangs on the spawner, so they are measured from it; only
  // then is it let go.
  const auto copy = Instantiate(prefab, transform);
  copy->transform->SetLocalScale(Vector3::One);
  copy->transform->SetLocalPosition(Vector3::Zero);
  copy->transform->SetParent(nullptr);
}

void WeightedDebrisSpawner::OnSpawned() {
  elapsed_ = 0;
  isOver_ = false;
}

void WeightedDebrisSpawner::FixedUpdate() {
  elapsed_ += Time::fixedDeltaTime;
  if (elapsed_ <= delay || std::exchange(isOver_, true)) return;  // once, whatever goes with it
  const auto entry = SharedHelpers::WeightedRandomElement(entries, Looks::Chance());
  if (entry.prefab) {
    const auto copy = Instantiate(entry.prefab);
    if (!entry.keepPrefabPose)
      copy->transform->SetPositionAndRotation(
          transform->Position(), Quaternion::Euler({0, Looks::Chance().Range(-180.f, 180.f), 0}));
    if (effectPrefab)
      Instantiate(effectPrefab, copy->transform->Position(), Quaternion::Identity)
          ->transform->SetLocalScale(Vector3::One * 1.8f);
  }
  // Also reached when the drawn entry has no prefab: then nothing is left behind, but the target
  // still goes.
  ObjectPool::End(destroyTarget ? destroyTarget : Ref(gameObject));
}

void RandomPointSpawner::Start() {
  // A copy is used up, so that the full list is there for the next start.
  freePoints_ = spawnPoints;
  elapsed_ = sinceLast_ = 0;
}

void RandomPointSpawner::Update() {
  if (elapsed_ < startDelay) {
    elapsed_ += Time::deltaTime;
    return;
  }
  sinceLast_ += Time::deltaTime;
  if (sinceLast_ <= interval) return;
  // The remainder is kept, so late frames do not add up. With a startDelay of 2 and an interval of
  // 1, the first thing appears after about 3 seconds.
  sinceLast_ -= interval;
  if (freePoints_.empty()) return;
  const auto point = freePoints_.begin() + Looks::Chance().Range(0, freePoints_.size());
  if (*point) Instantiate(prefab, (*point)->Position(), Quaternion::Identity);
  freePoints_.erase(point);
}

}  // namespace halvorn

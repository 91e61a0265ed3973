/*
 * Runs the marks as a ring: the slot at oldest_ is emptied, refilled and then stepped past.
 */
#include "halvorn/combat/projectiles/HitMarks.h"

#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

void HitMarks::Leave(Ref<GameObject> prefab, Vector3 point, Vector3 normal, Ref<Transform> on) {
  if (!prefab) return;
  if (all_->empty()) all_->resize(kMost);
  PooledRef<Transform>& place = all_->at(*oldest_);
  place.Despawn();
  const auto mark =
      ObjectPool::SpawnAt(prefab, point, Quaternion::LookRotation(-normal))->transform;
  mark->SetParent(on);
  place = PooledRef<Transform>(mark);
  // After slot 119 it goes on at 0, the oldest by then.
  oldest_ = (*oldest_ + 1) % kMost;
}

}  // namespace halvorn

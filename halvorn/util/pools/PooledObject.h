#pragma once

#include <memory>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

struct PrefabPool;

/// What the pool knows of an instance; it adds one to each.
class PooledObject : public Behaviour {
 public:
  bool destroyOnDespawn = false;     ///< despawning ends it for good
  bool ignoreParentDespawn = false;  ///< ObjectPool::DespawnChildren passes it over

  // Written by the pool.
  std::shared_ptr<PrefabPool> pool;
  int generation = 0;            ///< of its pool when it was made
  int useCount = 0;              ///< goes up whenever it is handed back or out again
  bool inPool = false;           ///< handed back; nobody may use it
  float despawnAt = -1;          ///< when a scheduled despawn is due; below 0 without one
  bool unscaledDespawn = false;  ///< in real time

  TYPE(PooledObject, Behaviour)
};

/// For components of pooled prefabs that have to tidy up between two uses.
struct PoolHooks {
  virtual ~PoolHooks() = default;
  virtual void OnDespawned() {}
  /// From the second use on; the first comes with Awake.
  virtual void OnSpawned() {}
};

/// For components of pooled prefabs that keep their marker.
struct PoolCreationHook {
  virtual ~PoolCreationHook() = default;
  /// Runs before Awake.
  virtual void OnPoolInstanceCreated(PooledObject& marker) = 0;
};

/// A reference to a component of a pooled object that ends when the object is handed back, although
/// the object lives on and may already serve somebody else.
template <class T>
class PooledRef {
 public:
  PooledRef() = default;
  explicit PooledRef(Ref<T> component) : target_(component) {
    if (component) marker_ = component->template GetComponentInParent<PooledObject>(true);
    if (marker_) stamp_ = marker_->useCount;
  }

  /// An object that is not pooled is valid as long as it lives.
  bool IsValid() const {
    if (!target_) return false;
    return !marker_ || (!marker_->inPool && marker_->useCount == stamp_);
  }
  explicit operator bool() const { return IsValid(); }
  Ref<T> Target() const { return IsValid() ? target_ : Ref<T>(); }
  void Despawn();

 private:
  Ref<T> target_;
  Ref<PooledObject> marker_;
  int stamp_ = 0;
};

}  // namespace halvorn

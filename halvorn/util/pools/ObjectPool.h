#pragma once

#include <unordered_map>
#include <vector>

#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/util/pools/PooledObject.h"

namespace halvorn {

/// The instances of one prefab.
struct PrefabPool {
  Ref<GameObject> prefab;
  Ref<Transform> root;  ///< waiting instances hang here; none when the pool is gone
  std::vector<Ref<PooledObject>> available;
  std::vector<Ref<PooledObject>> pending;  ///< handed back but still active
  int generation = 0;                      ///< goes up when the pool forgets its instances
};

/// Keeps objects that are needed often and briefly (shots, sparks, pop-ups), switched off, instead
/// of destroying and making them again. The bootstrap creates it.
class ObjectPool : public SingletonBehaviour<ObjectPool> {
 public:
  bool poolingDisabled = false;  ///< every spawn instantiates, every despawn destroys

  /// Raised with each prefab that gets a pool.
  static inline GameEventChannel<Ref<GameObject>> PoolCreated;

  /// An instance below `parent`, or in the active scene; none for no prefab.
  static Ref<GameObject> Spawn(Ref<GameObject> prefab, Ref<Transform> parent = {},
                               bool activate = true);
  /// It wakes at its old place and is moved then.
  static Ref<GameObject> SpawnAt(Ref<GameObject> prefab, Vector3 position, Quaternion rotation);

  // The same, giving a component of the instance.
  template <class T>
  static Ref<T> SpawnComponent(Ref<GameObject> prefab, Ref<Transform> parent = {},
                               bool activate = true) {
    const auto instance = Spawn(prefab, parent, activate);
    return instance ? instance->GetComponent<T>() : Ref<T>();
  }
  template <class T>
  static Ref<T> SpawnComponentAt(Ref<GameObject> prefab, Vector3 position, Quaternion rotation) {
    const auto instance = SpawnAt(prefab, position, rotation);
    return instance ? instance->GetComponent<T>() : Ref<T>();
  }
  template <class T>
  static Ref<T> SpawnFromComponent(Ref<T> prefab, Ref<Transform> parent = {},
                                   bool activate = true) {
    return SpawnComponent<T>(prefab ? prefab->gameObject : nullptr, parent, activate);
  }
  template <class T>
  static PooledRef<T> SpawnRef(Ref<T> prefab, Ref<Transform> parent = {}, bool activate = true) {
    return PooledRef<T>(SpawnFromComponent(prefab, parent, activate));
  }

  /// Makes instances until that many are waiting.
  static void CreateInstance(Ref<GameObject> prefab, int count);
  /// The same without a stutter: all pools together make a few in each frame.
  static void Prepare(Ref<GameObject> prefab, int count);

  /// Hands an object back; one that no pool has made is reported and destroyed.
  static void DespawnObject(Ref<GameObject> object);
  /// For what may have come from a pool or not: hands it back, or destroys it.
  static void End(Ref<GameObject> object);
  /// Hands it back after `delay` seconds, of real time if asked for. Replaces an earlier delay.
  static void Despawn(Ref<GameObject> object, float delay, bool realTime = false);
  /// The same in the next frame.
  static void DespawnLater(Ref<GameObject> object) { Despawn(object, 0, true); }
  /// With `keepActive` it stays as it is until the pool's next update, for the next who needs one.
  static void DespawnNow(PooledObject& marker, bool keepActive = false);
  /// Puts away those that were handed back with `keepActive` and that nobody needed.
  static void ReturnPending(Ref<GameObject> prefab);
  /// All pooled objects below it, so that it can be destroyed without them.
  static void DespawnChildren(Ref<GameObject> object);
  /// For whoever hides or dyes all that hangs on an object: pooled ones among it, such as marks of
  /// shots, would look like that for their next users, too. They end instead of coming back.
  static void GiveUpChildren(const GameObject& object);

  static bool HasPool(Ref<GameObject> prefab);
  /// Forgets its instances; those in use are destroyed when they come back.
  static void ClearPool(Ref<GameObject> prefab);
  static void DestroyPool(Ref<GameObject> prefab);

 protected:
  void Update() override;

 private:
  struct ScheduledDespawn {
    float due;
    Ref<PooledObject> marker;
  };
  using Schedule = std::vector<ScheduledDespawn>;  ///< the earliest first
  struct Preparation {
    Ref<GameObject> prefab;
    int count;
  };

  using Pool = std::shared_ptr<PrefabPool>;
  Pool Find(Ref<GameObject> prefab) const;
  Pool FindOrCreate(GameObject& prefab);
  Ref<Transform> CreateRoot(const GameObject& prefab);
  static PooledObject& CreateInstance(const Pool& pool, Ref<Transform> parent);
  static void Store(PooledObject& marker);
  void Unschedule(PooledObject& marker);
  void ProcessDespawns(Schedule& schedule, float now);
  void PrepareSome();

  std::unordered_map<Ref<GameObject>, Pool> pools_;
  Schedule scaledDespawns_, unscaledDespawns_;
  std::vector<Pool> pendingPools_;         ///< those with pending instances
  std::vector<Preparation> preparations_;  ///< the first asked for first

  TYPE(ObjectPool, SingletonBehaviour<ObjectPool>)
};

template <class T>
void PooledRef<T>::Despawn() {
  const bool isOut = IsValid() && marker_;
  target_ = {};  // first, for a hook may drop this reference
  if (isOut) ObjectPool::DespawnNow(*marker_);
}

}  // namespace halvorn

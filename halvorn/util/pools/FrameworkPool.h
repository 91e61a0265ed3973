#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Copies of a prefab that are made when the scene starts.
struct PreloadEntry {
  Ref<GameObject> prefab;
  int count = 0;
};

/// Placed in a scene, it makes FrameworkUtility reuse objects there: a limited number for each name
/// of a prefab; when they run out, the oldest one moves to the new place. The game's own pool is
/// ObjectPool.
class FrameworkPool : public Behaviour {
 public:
  int maxInstancesPerName = 25;
  bool createPoolsOnDespawn =
      true;  ///< takes in what others have made, if it is the first so named
  std::vector<Ref<GameObject>> excludedPrefabs;  ///< always instantiated and destroyed plainly
  std::vector<PreloadEntry> preloadEntries;      ///< these never grow beyond their count

  /// The one that woke last.
  static Ref<FrameworkPool> Instance() { return *instance_; }

  // Called through the named events Spawn and Despawn.
  using SpawnEvent = Ref<GameObject>(Ref<GameObject>, Vector3, Quaternion);
  using DespawnEvent = void(Ref<GameObject>, float);
  Ref<GameObject> Spawn(Ref<GameObject> prefab, Vector3 position, Quaternion rotation);
  /// What it hasn't spawned ends as it would without it.
  void Despawn(Ref<GameObject> object, float delay);

 protected:
  void Awake() override { instance_ = this; }
  void OnEnable() override;
  void Start() override;
  void OnDisable() override;

 private:
  struct Pool;
  /// From a spawn to the despawn that belongs to it.
  struct Use {
    Pool* pool;
    Ref<GameObject> object;
    int number;
    bool operator==(const Use&) const = default;
  };
  struct Pool {
    std::vector<Ref<GameObject>> available;  ///< switched off, below this object
    std::vector<Use> inUse;                  ///< the oldest first
  };

  bool IsExcluded(const GameObject& object) const;
  bool IsPreloaded(const std::string& name) const;
  void Preload(Pool& pool, Ref<GameObject> prefab);
  void End(Use use);

  std::map<std::string, Pool> pools_;  ///< by the name of the prefab, which its instances have too
  int lastUse_ = 0;
  static inline Static<Ref<FrameworkPool>> instance_;

  TYPE(FrameworkPool, Behaviour)
};

}  // namespace halvorn

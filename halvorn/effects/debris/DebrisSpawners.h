#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/util/pools/PooledObject.h"

namespace halvorn {

/// Leaves a copy of something where it stands.
class DebrisSpawner : public Behaviour, public PoolHooks {
 public:
  Ref<GameObject> prefab;

 protected:
  void Start() override;
  void OnSpawned() override { StartAgain(); }

  TYPE(DebrisSpawner, Behaviour)
};

/// One of the things that may be left.
struct WeightedDebris {
  Ref<GameObject> prefab;
  float weight = 1;
  bool keepPrefabPose = false;  ///< stays where the prefab says instead of where it was left

  float Weight() const { return weight; }
};

/// Turns into one of several things after a while.
class WeightedDebrisSpawner : public Behaviour, public PoolHooks {
 public:
  float delay = 0;  ///< seconds
  std::vector<WeightedDebris> entries;
  Ref<GameObject> effectPrefab;
  Ref<GameObject> destroyTarget;  ///< goes when it comes; itself when there is none

 protected:
  void OnSpawned() override;
  void FixedUpdate() override;

 private:
  float elapsed_ = 0;
  bool isOver_ = false;

  TYPE(WeightedDebrisSpawner, Behaviour)
};

/// Makes one thing after the other, each at a place that has none yet.
class RandomPointSpawner : public Behaviour, public PoolHooks {
 public:
  Ref<GameObject> prefab;
  std::vector<Ref<Transform>> spawnPoints;
  float interval = 1, startDelay = 0;  ///< seconds

 protected:
  void Start() override;
  void OnSpawned() override { StartAgain(); }
  void Update() override;

 private:
  std::vector<Ref<Transform>> freePoints_;
  float elapsed_ = 0, sinceLast_ = 0;

  TYPE(RandomPointSpawner, Behaviour)
};

}  // namespace halvorn

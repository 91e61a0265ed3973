#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Takes several instances of a prefab out of the pool and goes itself.
class PooledGroupSpawner : public Behaviour {
 public:
  Ref<GameObject> groupPrefab;
  int groupCount = 0;

 protected:
  void Start() override;

  TYPE(PooledGroupSpawner, Behaviour)
};

}  // namespace halvorn

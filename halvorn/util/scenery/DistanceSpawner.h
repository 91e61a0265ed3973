#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Leaves something behind on its way, once in so many metres and at most once in a frame.
class DistanceSpawner : public Behaviour {
 public:
  float spacing = 0;  ///< metres
  Ref<GameObject> prefab;

 protected:
  void Start() override;
  void Update() override;

 private:
  float previousDistance_ = 0;  ///< since the last spawn
  Vector3 lastPosition_;

  TYPE(DistanceSpawner, Behaviour)
};

}  // namespace halvorn

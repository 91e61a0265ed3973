#pragma once

#include "engine/scene/Behaviour.h"
#include "engine/scene/Layers.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Leaves a mark where its object hits something.
class ImpactMarkerSpawner : public Behaviour {
 public:
  Ref<GameObject> markerPrefab;  ///< from the pool; its z axis points away from what was hit
  LayerMask markedLayers;
  float minSpeed = 0;  ///< metres a second; what only leans or rolls leaves none

 protected:
  void OnCollisionEnter(const Collision& hit) override;

 private:
  float markedUntil_ = 0;  ///< game time; the same blow

  TYPE(ImpactMarkerSpawner, Behaviour)
};

}  // namespace halvorn

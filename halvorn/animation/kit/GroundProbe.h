#pragma once

#include <memory>

#include "engine/scene/Layers.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/LayerRules.h"

namespace engine {
struct RaycastHit;
}

namespace halvorn {

/// Finds the ground below a point.
struct GroundProbe {
  virtual ~GroundProbe() = default;

  // What the last probe found.
  bool hasHit = false;
  Vector3 groundPoint;
  Vector3 groundNormal = Vector3::Up;
  Ref<Transform> ground;  ///< a foot on it goes where it goes

  /// `up` is the direction away from the ground. Without any, the fallback of its kind.
  virtual Vector3 Probe(Vector3 position, Vector3 up) = 0;

 protected:
  Vector3 Take(const RaycastHit& hit, Vector3 fallback, Vector3 up);
};

/// The world's floor at height 0.
struct FlatGroundProbe : GroundProbe {
  Vector3 Probe(Vector3 position, Vector3 up) override;
};

/// The first thing below. Finding none, it gives the point itself.
struct RaycastGroundProbe : GroundProbe {
  LayerMask layerMask = kFirmLayers;
  float startHeight = 0;   ///< metres above the point; what lies over it would pass for ground
  float maxDistance = 10;  ///< metres

  Vector3 Probe(Vector3 position, Vector3 up) override;
};

/// Whatever lies nearest in height, below or above: for ground with caves and bridges. Finding
/// none, it gives a point far below.
struct MultiHitGroundProbe : GroundProbe {
  LayerMask layerMask = kFirmLayers;
  float startHeight = 5, maxDistance = 30;  ///< metres
  float abovePenalty = 2;                   ///< how much farther counts what lies above

  Vector3 Probe(Vector3 position, Vector3 up) override;
};

}  // namespace halvorn

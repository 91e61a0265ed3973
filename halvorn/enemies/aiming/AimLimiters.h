#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

enum class TurnAxis { X, Y, Z };

/// Keeps one angle of its part between two others, whatever else turns it, in steps or in frames.
class AxisAngleLimiter : public Behaviour {
 public:
  TurnAxis axis{};
  bool useLocal = true;  ///< against its parent, not against the world
  bool hasMin = false, hasMax = false;
  float minAngle = 0, maxAngle = 0;  ///< degrees, -180 to 180

 protected:
  void FixedUpdate() override { Limit(); }  // or it would be seen on its way to where it can't go
  void LateUpdate() override { Limit(); }

 private:
  void Limit();

  TYPE(AxisAngleLimiter, Behaviour)
};

/// Keeps its part from looking up or down too steeply: who stands close to a gun is safe from it.
class ElevationLimiter : public Behaviour {
 public:
  float maxAngle = 30;  ///< degrees off the level

 protected:
  void LateUpdate() override;

  TYPE(ElevationLimiter, Behaviour)
};

}  // namespace halvorn

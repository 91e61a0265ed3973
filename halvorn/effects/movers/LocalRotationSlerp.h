#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/util/motion/UnitSpring.h"

namespace halvorn {

/// Turns its part to where another one is turned, as if by a spring, in a given time.
class LocalRotationSlerp : public Behaviour {
 public:
  float damping = 1;     ///< below 1 it swings past its target
  float frequency = 10;  ///< stiffness, per second

  /// None turns it back to its rest.
  void SetTarget(Ref<Transform> target, float duration);
  void ReturnToRest(float duration) { SetTarget({}, duration); }
  bool IsRunning() const { return timeLeft_ > 0; }

 protected:
  void Update() override;

 private:
  Quaternion start_, target_;
  float timeLeft_ = 0;  ///< seconds; 0 while it stands still
  float time_ = 0;      ///< seconds in all
  UnitSpring spring_;

  TYPE(LocalRotationSlerp, Behaviour)
};

}  // namespace halvorn

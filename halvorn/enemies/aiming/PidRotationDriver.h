#pragma once

#include <optional>

#include "engine/scene/Behaviour.h"
#include "halvorn/util/motion/PidController.h"

namespace engine {
class Rigidbody;
}

namespace halvorn {

/// Turns its body by force towards a rotation, as a thing with mass turns.
class PidRotationDriver : public Behaviour {
 public:
  float proportionalGain = 20, integralGain = 0, derivativeGain = 0.05f;
  bool lockX = false, lockY = false, lockZ = false;
  float minAngle = 0;     ///< degrees; so near it is let be
  float maxYawSpeed = 0;  ///< radians a second; 0 for no limit

  std::optional<Quaternion> targetRotation;  ///< none to let the body be
  Quaternion front = Quaternion::Identity;   ///< this side of it goes there; forwards by itself

  /// Forgets its target, stands still, and has its own gains again.
  void ResetAim();

 protected:
  void Awake() override;
  void FixedUpdate() override;

 private:
  Ref<Rigidbody> body_;
  QuaternionPidController controller_{8, 0, 0.05f};
  Vector3 ownGains_;

  TYPE(PidRotationDriver, Behaviour)
};

}  // namespace halvorn

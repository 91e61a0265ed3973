#pragma once

#include "engine/base/Quaternion.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Rigidbody;
}

namespace halvorn {

class TargetTracker;

/// Turns a loose body slowly towards what its tracker is after. Without a target its model goes
/// back to how it was.
class RigidbodyLookSmoother : public Behaviour {
 public:
  Ref<TargetTracker> tracker;
  Ref<GameObject> model;
  float returnRate = 0.1f;  ///< part of the way a second
  float turnSpeed = 2;      ///< degrees a second

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  Ref<Rigidbody> body_;
  Quaternion restRotation_;

  TYPE(RigidbodyLookSmoother, Behaviour)
};

}  // namespace halvorn

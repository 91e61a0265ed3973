#pragma once

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Turns its object, and can be told to stop.
class SimpleRotator : public Behaviour {
 public:
  Vector3 axis;             ///< degrees a second at a speed of 1
  float baseSpeed = 1;      ///< of the axis
  bool localSpace = false;  ///< about its own axes
  bool rotating = true;

  void Stop();
  void Resume() { speed_ = baseSpeed; }
  float GetSpeed() const { return speed_; }
  void SetSpeed(float speed) { speed_ = speed; }
  void SetBaseSpeed(float speed) { speed_ = baseSpeed = speed; }
  void EnableRotation() { rotating = true; }
  void DisableRotation() { rotating = false; }
  void RotateStep();  ///< by one frame, also while it doesn't rotate by itself

 protected:
  void Awake() override { speed_ = baseSpeed; }
  void Update() override;

 private:
  float speed_ = 0;

  TYPE(SimpleRotator, Behaviour)
};

}  // namespace halvorn

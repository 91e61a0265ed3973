#pragma once

#include "engine/scene/Behaviour.h"

namespace engine {

/// Shows an object, with all that hangs on it, on its way between the last two fixed steps. What
/// moves in steps would jerk along at any other frame rate; nothing but the picture changes.
class SmoothMotion : public Behaviour {
 protected:
  void OnEnable() override { isNew_ = true; }
  void FixedUpdate() override { Remember(); }
  void LateUpdate() override;

 private:
  void Remember();

  Vector3 position_;  ///< before the last step
  Quaternion rotation_;
  bool isNew_ = true;  ///< or back from a pool, and may be put elsewhere before it is first seen

  TYPE(SmoothMotion, Behaviour)
};

}  // namespace engine

#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Unfolds from its middle each time that it is switched on, a little too far, and comes back.
class Unfolding : public Behaviour {
 public:
  float time = 0.12f;  ///< seconds

  /// Before what it hangs on is switched off: its likeness stays, and folds up.
  void LeaveLikeness();

 protected:
  void Awake() override;
  void OnEnable() override;
  void Update() override;

 private:
  void Show();

  Vector3 scale_;
  float age_ = 0;  ///< seconds since it was switched on

  TYPE(Unfolding, Behaviour)
};

}  // namespace halvorn

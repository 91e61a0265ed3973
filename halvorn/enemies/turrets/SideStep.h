#pragma once

#include "halvorn/bodies/StunnableBody.h"

namespace halvorn {

/// Lets what stands on legs step aside when it is hit, so that the next shot has to be aimed anew.
class SideStep : public StunPart {
 public:
  float distance = 2.2f;  ///< metres
  float duration = 0.5f;  ///< seconds
  float pause = 0.9f;     ///< seconds until it steps again

 protected:
  void Start() override;
  void FixedUpdate() override;
  void OnDisable() override { way_ = {}; }

 private:
  void OnHurt(float amount);
  bool IsFree(Vector3 way) const;

  Ref<Rigidbody> body_;
  Vector3 from_, way_;  ///< no way while it stands
  float begin_ = 0;     ///< game time
  float nextAt_ = 0;    ///< game time
  float side_ = 1;      ///< where it tries first

  TYPE(SideStep, StunPart)
};

}  // namespace halvorn

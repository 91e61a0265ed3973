#pragma once

#include "halvorn/core/FrameworkBehaviour.h"

namespace halvorn {

class FirstPersonMotor;
class PlayerAbilityHub;

/// Something that decides how many jumps the player has in the air.
class JumpLimitSource {
 public:
  virtual ~JumpLimitSource() = default;
  virtual int GetJumpLimit() const = 0;
};

/// Jumps in the air: so many until the next landing, each with a press of its own.
class JumpAbility : public FrameworkBehaviour {
 public:
  float airPush = 0.15f;      ///< sideways, where the player wants to go
  float airJumpSpeed = 0.4f;  ///< upwards, metres per step of 1/60 s
  int jumpLimit = 1;          ///< while nothing else decides it
  float airDamping = 0.15f;   ///< of the motor, in the air

  int RemainingJumps() const { return remainingJumps_; }
  void SetJumpLimitSource(Ref<Object> source);
  void ClearJumpLimitSource();
  int RefreshJumpLimit();

 private:
  Ref<Object> jumpLimitSource_;  ///< is a JumpLimitSource; may be none
  int remainingJumps_ = 1;

  TYPE(JumpAbility, FrameworkBehaviour)
};

}  // namespace halvorn

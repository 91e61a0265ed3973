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

/// Jumps in the air: so many until the next landing, each with a press of its own. As long as a
/// press can still start a jump from the ground, it does that.
class JumpAbility : public FrameworkBehaviour {
 public:
  float airPush = 0.15f;      ///< sideways, where the player wants to go; metres per step of 1/60 s
  float airJumpSpeed = 0.4f;  ///< upwards, the same
  int jumpLimit = 1;          ///< while nothing else decides it

  int RemainingJumps() const { return remainingJumps_; }
  void SetJumpLimitSource(Ref<Object> source);
  void ClearJumpLimitSource();
  int RefreshJumpLimit();

 protected:
  void Awake() override;
  void OnEnable() override { RegisterWithRouter(); }
  void OnDisable() override { UnregisterFromRouter(); }
  void Update() override;

 private:
  // What the hub asks.
  bool CanStart_AirJump();
  void OnStart_AirJump();
  void OnStop_AirJump();
  bool CanStart_Jump() { return buttonReleased_; }
  void OnEvent_FallImpact(float speed);

  Ref<FirstPersonMotor> motor_;
  Ref<PlayerAbilityHub> hub_;
  Ref<Object> jumpLimitSource_;  ///< is a JumpLimitSource; may be none
  int remainingJumps_ = 1;
  bool buttonReleased_ = true;  ///< since the last jump in the air

  TYPE(JumpAbility, FrameworkBehaviour)
};

}  // namespace halvorn

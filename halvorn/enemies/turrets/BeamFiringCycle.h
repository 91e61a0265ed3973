#pragma once

#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"

namespace halvorn {

class BeamEmitter;

/// Lets a gunner aim with a beam that one sees, fire a volley along it, and rest.
class BeamFiringCycle : public StunPart, public IStunPartListener {
 public:
  Ref<BeamEmitter> beam;
  float aimTime = 3;  ///< seconds, at least
  int shotsPerVolley = 4;
  float cooldownTime = 2;           ///< seconds
  float firingTurnSpeed = 5;        ///< degrees a second, during a volley
  std::string aimSound, restSound;  ///< events: it begins to aim, and gives up

  void SetStunned(bool stunned) override;
  bool IsAiming() const { return state_ == State::Aiming; }
  void FallStill() override { Stop(); }

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  enum class State { Idle, Watching, Aiming, Firing, Resting };

  void Enter(State state);
  void BeginAiming();
  void Stop();
  void CountShot() { ++shotsFired_; }

  State state_{};
  float timer_ = 0;
  int shotsFired_ = 0;
  float aimTurnSpeed_ = 0;  ///< the gunner's own
  float beamWidth_ = 0;     ///< metres
  bool stunned_ = false;
  Ref<EnemyGunner> turret_;

  TYPE(BeamFiringCycle, StunPart)
};

}  // namespace halvorn

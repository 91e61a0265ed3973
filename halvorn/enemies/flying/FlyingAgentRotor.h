#pragma once

#include <vector>

#include "halvorn/bodies/StunnableBody.h"

namespace engine {
class Renderer;
}

namespace halvorn {

class FlyingAgent;

/// The ring of a flying machine: one sees and hears it spin before it charges.
class FlyingAgentRotor : public StunPart {
 public:
  Ref<GameObject> rotor;
  float spinAcceleration = 0;                  ///< degrees a frame, won in each frame
  float spinDecay = 0.95f;                     ///< what is left of the spin in each frame of rest
  std::vector<Ref<Renderer>> chargeRenderers;  ///< seen while it spins up and charges

  float minImpactSpeed = 0;  ///< metres a second; so hard it strikes sparks off a wall
  Ref<GameObject> impactPrefab;

  bool IsCharging() const { return charging_; }
  void FallStill() override;

 protected:
  void Awake() override;
  void Update() override;
  void OnCollisionEnter(const Collision& collision) override;

 private:
  enum Cue { kNone, kCharge, kSpin, kSteady };
  void SetCue(Cue cue);

  Ref<FlyingAgent> agent_;
  Ref<Rigidbody> body_;
  float spin_ = 0;  ///< degrees a frame
  bool charging_ = false;
  Cue cue_ = kNone;

  TYPE(FlyingAgentRotor, StunPart)
};

}  // namespace halvorn

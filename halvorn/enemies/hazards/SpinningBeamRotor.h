#pragma once

#include <string>
#include <vector>

#include "halvorn/enemies/HummingPart.h"

namespace engine {
class Animator;
}

namespace halvorn {

class BeamEmitter;

/// Turns beams through its room, now this way, now that. After an alarm it is quiet for a while,
/// and nothing hurts it.
class SpinningBeamRotor : public HummingPart, public IStunPartListener {
 public:
  Ref<GameObject> rotor;
  float triggerRadius = 40;                    ///< metres
  float beamDelay = 0.8f;                      ///< seconds from its start to its beams
  float spinSpeed = 0;                         ///< degrees a second
  float turnInterval = 6;                      ///< seconds from one change of its spin to the next
  float spinChangeTime = 1;                    ///< seconds that it takes
  bool levelSpin = false;                      ///< turns about its up axis alone
  float pulseAmount = 0;                       ///< of its beams' cones; degrees
  float pulsePeriod = 1;                       ///< seconds
  float alertDelay = 0.5f, alertCooldown = 5;  ///< seconds
  std::string startSound, stopSound;

  void RequestAlert();
  void SetStunned(bool stunned) override;
  bool HasBeamsOn() const { return beamsOn_; }
  void FallStill() override;

 protected:
  void Awake() override;
  void Update() override;

 private:
  enum class State { Asleep, Running, Quiet, Stunned };

  bool Rests() const;
  Vector3 RandomSpin() const;
  void ChangeSpin(Vector3 to);
  void UpdateSpin();
  void UpdateBeams();
  void AlertNow();
  void SetBeams(bool on);
  void SetRunning(bool running);

  State state_{};
  float timer_ = 0, pulseTimer_ = 0;
  float alertAt_ = 0, quietUntil_ = 0;  ///< game time
  Vector3 spin_, spinTo_;               ///< degrees a second
  float spinRate_ = 0;                  ///< of its change, per second
  bool beamsOn_ = false, running_ = false;
  std::vector<Ref<DamageableBody>> bodies_;
  std::vector<Ref<BeamEmitter>> beams_;
  std::vector<Ref<Animator>> animators_;

  TYPE(SpinningBeamRotor, HummingPart)
};

}  // namespace halvorn

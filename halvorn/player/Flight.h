#pragma once

#include <string>

#include "engine/base/Vector.h"
#include "halvorn/player/body/Jets.h"

namespace halvorn {

class PlayerCharacter;

/// How PlayerCharacter hovers, flies and dashes.
struct FlightSettings {
  float energy = 100;
  float hoverDrainRate = 1;        ///< energy per second
  float groundedRechargeRate = 1;  ///< the same, gained
  float airborneRechargeRate = 0.1f;
  float verticalFlySpeed = 0;      ///< added to the throttle per second
  float dashForce = 0;             ///< metres per step of 1/60 s
  float dashCooldown = 1;          ///< seconds from one dash to the next
  float dashGlideWindow = 0.5f;    ///< seconds of a dash without gravity
  bool suppressDashGlide = false;  ///< gravity pulls him down in a dash, too
  float dashEnergyCost = 10;
  bool jetEffectEnabled = false;                ///< it shows hovering and flying
  std::string hoverStartSound, hoverStopSound;  ///< sound events

  // How he is.
  float maxEnergy = 0;
  bool hoverEngaged = false;
  float dashReadyTime = 0;
};

/// Hovering on a tank of energy, flying, and dashes.
class Flight {
 public:
  explicit Flight(PlayerCharacter& player) : player_(player) {}

  void Start();
  void Update();                  ///< each frame in a level
  void UpdateHover(bool isFree);  ///< each fixed step; nothing holds him, nor what he does
  void Fly();                     ///< the same, while nothing holds him

  int MovementMode() const;
  bool IsHeldUp() const;  ///< nothing pulls him down
  bool CanDash() const;
  bool LacksBreath() const;  ///< for a dash
  bool IsDashGliding() const;
  void Push(float force, Vector2 direction);
  /// Something throws him up. A dash in the same moment takes nothing away, nor within so many
  /// seconds.
  void NoteLift(float seconds = 0);
  bool IsThrown() const;  ///< as long as that

 private:
  bool IsEnergyFree() const;
  bool MayRise() const;
  void ReadDash();
  void TakeOff();
  void ReadJump();
  void ShowJets();
  void Lift(float speed);
  void SetHoverSound(bool on);
  void Dash();
  void TurnDash();
  void SetDashing(bool dashing);

  PlayerCharacter& player_;
  Jets jets_;
  bool dashing_ = false;
  float dashWish_ = -1;    ///< real time at which he last asked for one
  float jumpTime_ = -1;    ///< the same for a jump
  float liftTime_ = -1;    ///< and for what throws him up
  float standTime_ = -1;   ///< real time at which he last stood on something
  float dashTurnEnd_ = 0;  ///< real time until which a direction still turns his dash
  float heldAloft_ = 0;    ///< seconds for which he has held the jump in the air, to fly
  bool hoverSoundPlaying_ = false;
  bool ranDry_ = false;  ///< in this flight; the drops that he gains up there don't lift him again
};

}  // namespace halvorn

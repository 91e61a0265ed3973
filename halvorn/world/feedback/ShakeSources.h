#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/util/pools/PooledObject.h"

namespace engine {
class Animator;
}

namespace halvorn {

/// Shakes the player's view when it appears, wherever he is.
class CameraShakeSource : public Behaviour, public PoolHooks {
 public:
  float startStrength = 1.5f;
  float multiplier = 1;
  float rigDecay = 0.9f;  ///< factor on the shake in each step of physics

  void Shake();

 protected:
  void Start() override { Shake(); }
  void OnSpawned() override { StartAgain(); }

  TYPE(CameraShakeSource, Behaviour)
};

/// Shakes it all the time, the more the nearer he stands.
class ProximityShakeSource : public Behaviour {
 public:
  float startStrength = 1.5f, endStrength = 0.01f;  ///< beside it, and at maxDistance
  float maxDistance = 20;                           ///< metres
  float falloffStart = 0.5f;  ///< of maxDistance; from there on it goes down to nothing
  float falloffExponent = 3;
  float multiplier = 1;
  float rigDecay = 0.9f;
  bool enabledShake = true;
  Ref<Animator> animator;  ///< has a switch kWorks; found below it if none

  static constexpr const char* kWorks = "works";
  void SetBoolOn();
  void SetBoolOff();

  /// What a step adds for somebody so far away.
  float StrengthAt(float distance) const;

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  TYPE(ProximityShakeSource, Behaviour)
};

}  // namespace halvorn

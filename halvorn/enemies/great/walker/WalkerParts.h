#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "engine/scene/WiredEvent.h"
#include "halvorn/Engine.h"
#include "halvorn/bodies/StunnableBody.h"

namespace engine {
class Rigidbody;
}

namespace halvorn {

class BeamEmitter;
class BreakApartEnemy;

// Small things on and around the walker.

/// One of a part's `revealObjects`: what the machine is told when that part shows itself, and when
/// it ends.
class PartCues : public Behaviour {
 public:
  WiredEvent onReveal, onEnd;

  void Reveal() { onReveal.Invoke(); }
  void End() { onEnd.Invoke(); }

 private:
  TYPE(PartCues, Behaviour)
};

/// What an EyeBeam does, as the attack wants it.
struct EyeBeamSettings {
  float swing = 0;  ///< degrees to each side of the player; 0 burns where its machine looks
};

/// The light of its eye, on while this is enabled: first a line rests where it will burn. After a
/// stun it begins anew.
class EyeBeam : public StunPart {
 public:
  EyeBeamSettings settings;
  Ref<BeamEmitter> line, beam;            ///< both hang on this object and look along its z
  float chargeTime = 1.1f;                ///< seconds that the line rests
  float swingTime = 2.6f, pauseTime = 1;  ///< seconds from side to side, and until the next line
  std::string chargeSound;                ///< an event; ends as it begins to burn
  float chargeSoundTime = 0.9f;           ///< seconds that it lasts

  bool IsBurning() const;

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void Update() override;

 private:
  Routine Burn();
  Routine Charge();
  void SetBeam(bool on);
  void LookAside(float degrees);

  Vector3 goal_;     ///< that it swings across
  float aside_ = 0;  ///< degrees, from there

  TYPE(EyeBeam, StunPart)
};

/// The eye that one sees. It rolls to where the beam looks.
class RollingEye : public Behaviour {
 public:
  Ref<Transform> look;
  float turnRate = 14;  ///< how fast it follows: per second, of what is left of its way

 protected:
  void Update() override;

 private:
  TYPE(RollingEye, Behaviour)
};

/// Draws a body to a goal, the faster the longer it flies, and bends its way towards that. Without
/// a goal it comes to rest.
class PullToTarget : public Behaviour {
 public:
  Ref<Transform> target;
  bool useFixedPoint = false;  ///< `fixedPoint` in place of the target
  Vector3 fixedPoint;          ///< in the world
  Ref<Rigidbody> pulledBody;
  float pullForce = 600;   ///< 50 of them are a newton
  float steerRate = 2;     ///< share of its way that it turns a second
  float stopDistance = 1;  ///< metres; nearer it is left alone
  float idleDamping = 2;   ///< share of its speed lost a second, without a goal

 protected:
  void FixedUpdate() override;

 private:
  TYPE(PullToTarget, Behaviour)
};

/// Keeps something upright, and a body below the ceiling of the walker's hall while the walker
/// itself isn't up there.
class HeightCapKeeper : public Behaviour {
 public:
  Ref<BreakApartEnemy> owner;
  Ref<Rigidbody> cappedBody;
  bool capping = false;

  void EnableCap() { capping = true; }
  void DisableCap() { capping = false; }

 protected:
  void FixedUpdate() override;

 private:
  TYPE(HeightCapKeeper, Behaviour)
};

}  // namespace halvorn

#pragma once

#include "engine/base/Color.h"
#include "engine/base/Random.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Material;
class Renderer;
}  // namespace engine

namespace halvorn {

class TargetTracker;
class WeaponController;

/// A head that looks about. Whoever stays in its sight for a while is locked on: it follows him,
/// and its eye tells so. Whoever hides, or runs round it, is lost.
class SentryHead : public Behaviour {
 public:
  bool active = true;
  Ref<Renderer> colourRenderer;  ///< whose last material is its eye
  Ref<Transform> mount;          ///< it sits on this one, which looks ahead
  Ref<Transform> wanderMarker;   ///< beside it; what it looks at while it has seen nobody
  Ref<TargetTracker> tracker;    ///< its sight; none to see through walls

  // Turning, in degrees and degrees a second.
  float coneLimit = 0;  ///< that it may turn from its mount; 0 for no limit
  float trackTurnRate = 30, idleTurnRate = 30, pulseTurnRate = 30;
  float freezeDuration = 0.3f;               ///< seconds that it stands still, if it glares
  float scanRollRate = 30, scanJitter = 50;  ///< while its machine is open

  float lockOnTime = 2;                        ///< seconds in its sight
  Color idleColour, alertColour, resetColour;  ///< of its eye
  float fadeDuration = 0.3f;                   ///< seconds from one to the next

  bool IsLockedOn() const { return lockedOn_; }

  // For its machine.
  void BeginPulse();  ///< it glares: locked on, wherever he is
  void EndPulse();
  void ResetForScan();  ///< it looks down and rolls, and sees nothing
  void EndScan();
  void FreezeTurn();

 protected:
  void Start() override;
  void FixedUpdate() override;
  void Update() override;

 private:
  void FadeTo(Color colour);
  void Scan();
  void LockOn(Vector3 way);
  void Follow(Vector3 way);
  void Wander();
  void TurnTo(Vector3 way, float rate);
  float CurrentTurnRate() const;

  Ref<Material> eye_;
  Ref<Transform> tiltChild_;
  Color fadeFrom_, fadeTo_;
  float fadeTimer_ = 0;
  bool scanning_ = false, pulsing_ = false, lockedOn_ = false;
  float lockTimer_ = 0;    ///< seconds in its sight
  float frozenUntil_ = 0;  ///< game time
  RandomStream chance_;

  TYPE(SentryHead, Behaviour)
};

/// Beside a weapon: a head that glares stands still after each shot. Step aside then.
class HeadTurnFreeze : public Behaviour {
 public:
  Ref<SentryHead> head;
  Ref<WeaponController> weapon;

  void Trigger() { head->FreezeTurn(); }

 protected:
  void Start() override;

  TYPE(HeadTurnFreeze, Behaviour)
};

}  // namespace halvorn

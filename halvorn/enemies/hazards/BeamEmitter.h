#pragma once

#include "engine/physics/Physics.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class AudioSource;
class CapsuleCollider;
class LineRenderer;
class SmoothMotion;
}  // namespace engine

namespace halvorn {

class SpinningBeamRotor;
class StunnableBody;

/// A beam from here to the first thing in its way: one that hurts, one that aims, or a tripwire
/// that gives the alarm. Whoever owns it switches it; tripwires that hang on no rotor are on by
/// themselves.
class BeamEmitter : public Behaviour {
 public:
  Ref<LineRenderer> line;  ///< what is seen of it
  Ref<GameObject> origin;  ///< its z axis is the beam's; none for its own
  float baseWidth = 1;     ///< metres
  float maxLength = 1000;  ///< metres, where nothing is in its way
  float lengthScale = 1;   ///< of the way to what is; above 1 it reaches into that
  bool reversed = false;   ///< the line is drawn towards here, and a cone is wide here

  // As a tripwire.
  bool raisesAlert = false;
  bool ignorePlayerHierarchy = false;  ///< the player doesn't stop it

  // As a cone. Degrees, to each side.
  bool coneEnabled = false;
  float spreadAngle = 0;
  bool pulseSpread = false;  ///< goes to and fro between the next two
  float spreadMin = 0, spreadMax = 0;
  float pulsePeriod = 1;  ///< seconds

  // What hurts: a collider that is laid along it, on an object of its own.
  Ref<CapsuleCollider> beamCollider;
  float colliderLengthScale = 1;
  float colliderInset = 0;  ///< metres that are left out at its beginning
  float warnTime = 0;       ///< seconds for which it first only shows, thinly, where it will hurt

  Ref<GameObject> impactPrefab;  ///< where it ends; pooled
  float impactInterval = 0.1f;   ///< seconds

  Ref<AudioSource> hum;  ///< goes on while it is on; heard from where it passes nearest to the ears

  bool staggered = false;  ///< looks only in each `updateEvery`th frame, from `updatePhase` on
  int updateEvery = 0, updatePhase = 0;

  void SwitchOn();
  void SwitchOff();
  void SetSuppressed(bool suppressed) { suppressed_ = suppressed; }  ///< unseen and harmless
  bool IsOn() const { return isOn_; }
  bool IsLinked() const { return raisesAlert; }    ///< a tripwire
  bool SeesPlayer() const { return seesPlayer_; }  ///< he was the first thing in its way
  void UpdateBeam();

 protected:
  void Start() override;
  void Update() override { UpdateBeam(); }
  void FixedUpdate() override;
  void LateUpdate() override;

 private:
  RaycastHit Cast(Vector3 from, Vector3 way, float length);
  RaycastHit FirstInWay(Vector3 from, Vector3 way, float length) const;
  Vector3 WayPastPlayer(Vector3 from, Vector3 to) const;
  Vector3 WhereCrossed(Vector3 way);
  bool Warns() const;
  void PulseSpread();
  void Draw(Vector3 start, Vector3 end);
  void ShineThroughAir(float length);
  void PlaceHum() const;
  bool TouchesPlayer();
  void TriggerLink();

  bool isOn_ = false, suppressed_ = false, seesPlayer_ = false;
  float onSince_ = 0;  ///< game time
  float length_ = 0;   ///< metres
  Vector3 endPoint_;
  Vector3 lastWay_;         ///< in the last frame; none at first
  Vector3 lastPlace_;       ///< where the player was then
  Vector3 touched_;         ///< where it met him, from his middle
  float touchesUntil_ = 0;  ///< game time
  float nextImpactAt_ = 0;  ///< game time
  float pulseTime_ = 0;
  float airSpread_ = 0;  ///< degrees to each side, of its light in the air
  Ref<StunnableBody> ownerBody_;
  Ref<SpinningBeamRotor> rotor_;  ///< that it hangs on; may be none
  Ref<SmoothMotion> carrier_;     ///< that it moves with; may be none

  TYPE(BeamEmitter, Behaviour)
};

}  // namespace halvorn

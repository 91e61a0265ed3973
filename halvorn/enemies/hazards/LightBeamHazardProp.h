#pragma once

#include <string>
#include <vector>

#include "engine/base/Curve.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/util/time/TweenUtility.h"

namespace engine {
class Animator;
class Light;
}  // namespace engine

namespace halvorn {

class AreaDamageActor;
class BeamEmitter;
class EnemyGunner;
class LocalRotationSlerp;

/// A searchlight: opens for whom it notices, wavers until its light rests on him, locks on, and
/// burns. Nothing hurts it while it is closed.
class LightBeamHazardProp : public StunPart {
 public:
  Ref<TargetTracker> tracker;
  Ref<EnemyGunner> aimer;  ///< has no weapon; only turns it
  Ref<BeamEmitter> searchBeam, fireBeam;
  Ref<AreaDamageActor> damageArea;            ///< lies along the second
  Ref<Transform> head;                        ///< wavers; what shines hangs on it
  std::vector<Ref<LocalRotationSlerp>> lids;  ///< over its eye while it is closed
  Ref<Transform> openLid;                     ///< how they are turned when it is open
  Ref<Light> searchLight;
  float lightIntensity = 5, lightFadeTime = 1;

  // Seconds.
  float detectTime = 1;           ///< that somebody has to be there
  float transitionTime = 0.8f;    ///< opening, and closing
  float transitionSoundTime = 0;  ///< after which either is heard
  float openWait = 1;             ///< until it searches
  float aimTime = 1;              ///< at least
  float fireHoldTime = 0.3f;      ///< locked on, before it burns
  float fireFadeTime = 0.3f;      ///< in which its search beam narrows to nothing
  float fireTime = 2;
  float hitPause = 0.3f;  ///< without fire after a hit

  float aimWidthStart = 0.6f, aimWidthEnd = 0.15f;  ///< metres, of the search beam
  int aimEase = Easing::Linear;                     ///< from the first width to the second
  AnimationCurve aimWobbleCurve;                    ///< degrees, over the aiming
  float fireWobble = 0;                             ///< degrees
  float noiseFrequency = 10;
  float idleTurnSpeed = 100, fireTurnSpeed = 30;  ///< degrees a second
  float turnSpeedRate = 100;                      ///< how fast it takes up the second, per second

  std::string openSound, closeSound, lockSound, fireStartSound, fireStopSound;

  bool IsOpen() const { return state_ != State::Idle && state_ != State::Detecting; }
  bool IsFiring() const { return state_ == State::Firing; }
  void FallStill() override;

 protected:
  void Awake() override;
  void Start() override;
  void FixedUpdate() override;

 private:
  enum class State { Idle, Detecting, Opening, Aiming, Locked, Firing, Closing };

  bool CanDetect() const;
  void Enter(State state);
  void SetOpen(bool open);
  void SetLight(bool on);
  void Brighten() const;
  void SetFire(bool on);
  // One step of each state.
  void Rest();
  void Detect();
  void Open();
  void Search();
  void LockOn();
  void Burn();
  void Waver(float most) const;
  void Straighten() const;
  void OnHit();

  State state_{};
  float timer_ = 0, pauseUntil_ = -1;
  float turnSpeed_ = 0;
  bool lightOn_ = false, firing_ = false, open_ = false;
  Ref<DamageableBody> body_;
  Ref<Animator> animator_;

  TYPE(LightBeamHazardProp, StunPart)
};

}  // namespace halvorn

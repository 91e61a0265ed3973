#pragma once

#include <string>

#include "halvorn/bodies/StunnableBody.h"

namespace engine {
class AudioSource;
}

namespace halvorn {

class BeamEmitter;
class RandomRotationWobble;
class WeaponShooter;

/// A small automatic gun: turns to whom it finds near it and fires its WeaponShooter. After a while
/// it lets him go and looks about anew.
class TrackingTurret : public StunPart {
 public:
  float detectionRadius = 10;  ///< metres
  float turnSpeed = 50;        ///< degrees a second
  float rescanInterval = 2;    ///< seconds that it keeps somebody, and that it looks for the next
  float aimTolerance = 10;     ///< degrees to the side within which it fires
  float warnTime = 0;          ///< seconds that it only aims at whom it has found

  Ref<BeamEmitter> sight;    ///< on while it has somebody; may be none
  Ref<AudioSource> warning;  ///< lasts until it fires; may be none
  std::string foundSound;

  Ref<Transform> Target() const { return target_; }
  void FallStill() override { SetTarget({}); }

 protected:
  void Awake() override;
  void Update() override;

  virtual Ref<Transform> FindTarget() const;
  virtual void Track();

 private:
  void OnHurt(float amount);
  void SetTarget(Ref<Transform> target);
  void Warn(float timeToTurn);

  Ref<WeaponShooter> shooter_;
  Ref<Transform> target_;
  float nextScanAt_ = 0, fireAt_ = 0;  ///< game time
  bool hasWarned_ = false;

  TYPE(TrackingTurret, StunPart)
};

/// The same, and its view sweeps from side to side while it has nobody.
class SweepingTurret : public TrackingTurret {
 public:
  float sweepAmplitude = 100;  ///< degrees to each side
  float sweepFrequency = 0.5f;
  float sweepYawOffset = 0;     ///< degrees
  Ref<GameObject> yawFollower;  ///< its base, which only turns; may be none
  void FallStill() override;

 protected:
  void Awake() override;
  void Update() override;
  void OnEnable() override;

 private:
  Ref<RandomRotationWobble> sweep_;
  Vector3 followerAngles_;
  float sweepAt_ = 0;  ///< game time at which it begins to sweep again

  TYPE(SweepingTurret, TrackingTurret)
};

}  // namespace halvorn

#pragma once

#include <vector>

#include "halvorn/bodies/StunnableBody.h"

namespace engine {
class InverseKinematics;
class Light;
}  // namespace engine

namespace halvorn {

class TargetTracker;
class WeaponController;

/// Something beside a gunner that has a say in when it may act.
class GunnerController {
 public:
  virtual ~GunnerController() = default;
  virtual bool IsBusy() const = 0;  ///< the gunner stands still meanwhile
};

/// Aims at whom its tracker has found and fires its weapon when he is near and nothing is between.
class EnemyGunner : public StunPart {
 public:
  Ref<Transform> muzzle;      ///< where shots leave, and what is pointed at the target
  Ref<GameObject> pivot;      ///< the part that turns; may be none
  float turnSpeed = 25;       ///< degrees a second
  float range = 8;            ///< metres; it fires at whom is nearer
  float aimCone = 0;          ///< degrees that it turns from where it rests; 0 is free
  float lead = 0;             ///< 0 to 1; of its target's way that it foresees
  float leadTime = 0;         ///< seconds that it stands still before it fires; foreseen as well
  bool leadsByTurns = false;  ///< it charges for where he is, then for where he runs
  std::vector<Ref<Transform>> muzzles;  ///< shots leave from these in turn, if there are any
  double chargeTime = 0;                ///< seconds that a shot announces itself
  /// Before a volley, not before each of its shots; these then follow one another as quickly on
  /// each difficulty.
  bool chargesOnce = false;
  bool keepsRhythm = false;                    ///< they do so on each floor, too
  Ref<Light> chargeLight;                      ///< grows meanwhile; may be none, as its sound
  float chargeLightStartRange = 0.1f;          ///< metres
  float chargeLightGrowth = 0.2f;              ///< metres a second
  bool holdFire = false;                       ///< aims only
  Ref<WeaponController> weapon;                ///< none for the one beside it
  std::vector<Ref<InverseKinematics>> aimRig;  ///< arms of a great machine, told by its parts
  Ref<GunnerController> controller;            ///< enters itself; may be none

  void Fire();
  /// Fires from now on though something is between.
  void ForceFire() { forceFire_ = true; }
  void SetTracker(Ref<TargetTracker> tracker) { tracker_ = tracker; }

  Ref<TargetTracker> Tracker() const { return tracker_; }
  bool IsAligned() const { return aligned_; }  ///< points at its target
  int MuzzleIndex() const { return muzzleIndex_; }
  bool IsCharging() const;
  bool IsInVolley() const;  ///< its last shot was just before
  bool IsArmed() const;
  void FallStill() override { EndCharge(); }

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  Vector3 PointToHit();
  Vector3 WayToMeet(Vector3 way) const;
  Vector3 WithinCone(Vector3 way) const;
  float Lead() const;
  void Aim(Vector3 way);
  bool LooksElsewhere() const;
  void TryToFire(float distance);
  float ChargeTime() const;  ///< seconds, as hasty as it is here
  bool Charge();             ///< true when it is done
  void EndCharge();
  void AdvanceMuzzle();

  Ref<TargetTracker> tracker_;
  Quaternion restRotation_;  ///< of the pivot, locally
  Vector3 part_;             ///< of its target that it aims at, from his chest, as it sees him
  float nextPartAt_ = 0;     ///< game time
  double chargeUntil_ = 0;   ///< game time; 0 while it doesn't charge
  float readyAt_ = 0;        ///< game time; no shot before
  bool active_ = false;      ///< it has had a target since it last lost one
  int muzzleIndex_ = 0;
  bool aimsAhead_ = true;  ///< until it charges again, if it leads at all
  bool forceFire_ = false;
  bool aligned_ = false;
  float aside_ = 0;        ///< degrees that it still has to turn
  bool hasFired_ = false;  ///< at the target that it has

  TYPE(EnemyGunner, StunPart)
};

}  // namespace halvorn

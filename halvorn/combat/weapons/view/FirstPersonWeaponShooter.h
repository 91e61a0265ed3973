#pragma once

#include "halvorn/combat/weapons/WeaponShooter.h"

namespace halvorn {

class FirstPersonWeaponBase;
class PlayerEventHubBase;

/// Lets the player feel the shots of the weapon on its object. As a gun of its own it shoots at
/// what he looks at.
class FirstPersonWeaponShooter : public WeaponShooter {
 public:
  Vector3 recoilPositionForce = {0, 0, -0.035f};  ///< metres that it jumps in a step
  Vector3 recoilRotationForce = {-10, 0, 0};      ///< degrees; z is rolled to either side
  float recoilRollMinFactor = 0.5f;               ///< of that roll, at least
  float recoilDelay = 0;
  float dryFireRecoilFactor = -0.1f;  ///< of a shot's recoil
  Ref<AudioClip> dryFireSound;
  /// Pitch between shot and body from which no flash is seen, out of first person; 180 for none.
  float muzzleFlashMaxAngle = 180;
  bool alwaysShowMuzzleFlash = false;  ///< whatever that angle is
  Ref<GameObject> armPrefab;           ///< holds each weapon by its grip; may be none

  Ref<FirstPersonWeaponBase> WeaponModel();
  virtual void ApplyRecoil();
  void Fire() override;
  /// A click. It doesn't fire again before ResetFireTime.
  void DryFire();

 protected:
  Quaternion FireRotation() override;
  void ShowMuzzleFlash() override;

 private:
  Ref<PlayerEventHubBase> Hub();

  Ref<FirstPersonWeaponBase> model_;
  Ref<PlayerEventHubBase> hub_;

  TYPE(FirstPersonWeaponShooter, WeaponShooter)
};

}  // namespace halvorn

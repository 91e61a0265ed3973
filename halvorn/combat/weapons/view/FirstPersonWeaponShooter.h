#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class FirstPersonWeaponBase;

/// Lets the player feel the shots of the weapon on its object.
class FirstPersonWeaponShooter : public Behaviour {
 public:
  Vector3 recoilPositionForce = {0, 0, -0.035f};  ///< metres that it jumps in a step
  Vector3 recoilRotationForce = {-10, 0, 0};      ///< degrees; z is rolled to either side
  float recoilRollMinFactor = 0.5f;               ///< of that roll, at least

  Ref<FirstPersonWeaponBase> WeaponModel();
  void ApplyRecoil();

 private:
  Ref<FirstPersonWeaponBase> model_;

  TYPE(FirstPersonWeaponShooter, Behaviour)
};

}  // namespace halvorn

#include "halvorn/combat/weapons/view/FirstPersonWeaponShooter.h"

#include "engine/base/Random.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponBase.h"

namespace halvorn {

DESCRIBE(FirstPersonWeaponShooter,
         FIELDS(recoilPositionForce, recoilRotationForce, recoilRollMinFactor))

Ref<FirstPersonWeaponBase> FirstPersonWeaponShooter::WeaponModel() {
  if (!model_) model_ = GetComponent<FirstPersonWeaponBase>();
  return model_;
}

void FirstPersonWeaponShooter::ApplyRecoil() {
  Vector3 rotation = recoilRotationForce;
  if (rotation.z != 0)
    rotation.z = Random::Range(recoilRollMinFactor * rotation.z, rotation.z) *
                 (Random::value() < 0.5f ? 1 : -1);
  WeaponModel()->AddRecoilForce(recoilPositionForce, rotation);
}

}  // namespace halvorn

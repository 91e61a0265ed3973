/*
 * Adds to the base shooter what the player himself feels: recoil on the weapon model, the click of
 * an empty gun, and a muzzle flash that can be hidden by angle. Fire arranges the recoil and then
 * leaves the shot to WeaponShooter. The model and the event hub are looked up on first use and
 * kept.
 */
#include "halvorn/combat/weapons/view/FirstPersonWeaponShooter.h"

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageEventSettings.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponBase.h"
#include "halvorn/core/TimerScheduler.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(FirstPersonWeaponShooter,
         FIELDS(recoilPositionForce, recoilRotationForce, recoilRollMinFactor, recoilDelay,
                dryFireRecoilFactor, dryFireSound, muzzleFlashMaxAngle, alwaysShowMuzzleFlash,
                armPrefab))

Ref<FirstPersonWeaponBase> FirstPersonWeaponShooter::WeaponModel() {
  if (!model_) model_ = GetComponent<FirstPersonWeaponBase>();
  return model_;
}

Ref<PlayerEventHubBase> FirstPersonWeaponShooter::Hub() {
  if (!hub_) hub_ = dynamic_cast<PlayerEventHubBase*>(Router().Get());
  return hub_;
}

/// At what the player looks at.
Quaternion FirstPersonWeaponShooter::FireRotation() {
  return Quaternion::LookRotation(Hub()->LookPoint.Get() - FirePosition());
}

void FirstPersonWeaponShooter::Fire() {
  // Kept and put back afterwards, so that the zero delay holds only for the base call below.
  const float delay = projectileSpawnDelay;
  if (DamageEventSettings::broadcastOverride)
    projectileSpawnDelay = 0;  // others see it late enough
  if (recoilDelay == 0)
    ApplyRecoil();
  else
    TimerScheduler::Schedule(recoilDelay, Bind<&FirstPersonWeaponShooter::ApplyRecoil>(this));
  WeaponShooter::Fire();
  projectileSpawnDelay = delay;
}

void FirstPersonWeaponShooter::ApplyRecoil() {
  Vector3 rotation = recoilRotationForce;
  // The roll gets a random size and side: a z of 10 with a factor of 0.5 gives 5 to 10 degrees
  // either way.
  if (rotation.z != 0)
    rotation.z = Looks::Chance().Range(recoilRollMinFactor * rotation.z, rotation.z) *
                 (Looks::Chance().value() < 0.5f ? 1 : -1);
  WeaponModel()->AddRecoilForce(recoilPositionForce, rotation);
}

void FirstPersonWeaponShooter::DryFire() {
  if (const auto speaker = CachedAudioSource()) {
    speaker->pitch = TimeScaleUtility::SoundPace();
    speaker->PlayOneShot(dryFireSound);
  }
  SetNextFireTime(1e7f);
  // The negative default factor turns the recoil round: a push of -0.035 becomes 0.0035. It goes
  // past ApplyRecoil, so neither the delay nor the random roll applies.
  WeaponModel()->AddRecoilForce(recoilPositionForce * dryFireRecoilFactor,
                                recoilRotationForce * dryFireRecoilFactor);
}

void FirstPersonWeaponShooter::ShowMuzzleFlash() {
  const float pitch = Mathf::DeltaAngle(transform->EulerAngles().x, fireRotation_.EulerAngles().x);
  // An angle difference never exceeds 180 degrees, so that limit hides nothing.
  if (MuzzleFlash() && !alwaysShowMuzzleFlash && !Hub()->FirstPersonView.Get() &&
      Mathf::Abs(pitch) > muzzleFlashMaxAngle)
    MuzzleFlash()->SendMessage(FlashMessages::kHide);
  else
    WeaponShooter::ShowMuzzleFlash();
}

}  // namespace halvorn

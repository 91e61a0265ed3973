#include "halvorn/combat/weapons/WeaponItem.h"

#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/platform/CheatCommands.h"

namespace halvorn {

RECORD(LaunchSettings, holdMaterial, pullSpeed, holdDistance, launchSpeed, flightTime,
       heldAngularDrag, launchDrag, kinematicWhenHeld)
DESCRIBE(WeaponItem,
         // The trigger.
         FIELDS(automatic, fireOnRelease, detonateOnNextTrigger, fireInterval, projectilesPerShot,
                salvoCount, salvoInterval, volleySize, volleyCooldown, useLimit),
         // Ammunition.
         FIELDS(statBase, ammoPerShot, ammoPerSecond, magazineSize, reloadRate, reloadDelay),
         // Where the shots go.
         FIELDS(accuracy, fanSpacing, sweepPattern, spreadGrowth, spreadLimit, spreadRecovery,
                delayGrowth, delayLimit, delayRecovery, ownerRateChange, ownerRateFloor),
         // The shot.
         FIELDS(projectilePrefab, projectileVariants, projectileSpeed, projectileSpeedMin,
                projectileSpeedMax, projectileLifetime, projectileLifetimeMin,
                projectileLifetimeMax, projectileGravity, projectileNoGravity, projectileDrag,
                expireInAreas, randomRotation, spinRate, randomScale, scaleRange,
                expirySpawnPrefab),
         // How it flies.
         FIELDS(homing, homingTurnRate, homingRetargetInterval, homingSearchRadius, homeOnPlayer,
                homeOnAimPoint, homingGiveUpAngle, homingBlend, homingPidGains, accelerate,
                rampStartSpeed, rampDuration, rampDelay, detachOnRamp, spiral, spiralRate,
                spiralDelay, spiralRampDuration),
         // What it does to what it hits.
         FIELDS(damage, stunDuration, hitForce, beamPushFactor, hitMask, endOnSurfaces,
                stopOutsideMask, surfaceMask, passThroughBodies, bounces, maxBounces, stickOnHit,
                stickLayers, stickOnlyIfSurvives, stuckVisualPrefab, attachedForce,
                attachedHitInterval, attachedHitDamage, attachedPushStrength, hitBodyTag),
         // What it leaves.
         FIELDS(hitEffectPrefab, hitMarkPrefab, detonationEffectPrefab, detonationDamage, splits,
                splitWeapon, splitCount, splitSpawnOffset, splitOverrideSpeed, splitSpeed, splitFan,
                splitFanSpacing, splitFanScale, splitEffectPrefab),
         // A beam.
         FIELDS(beam, beamRange, beamHitInterval, continuousBeam, beamGrabMode,
                beamFollowsViewModel, launchSettings),
         // A zone that hurts by touch.
         FIELDS(contactZone, continuousContactZone, contactZoneDuration, contactZoneOffset,
                contactZoneSize, contactRehitInterval, contactShake, contactOverrideA,
                contactOverrideB, impactEffectPrefab, impactAtMuzzle),
         // Thrown by hand.
         FIELDS(grapple, grappleReleaseDistance, grappleEaseDistance, grappleHookSpeed,
                grapplePull),
         // What a shot does to who fires it.
         FIELDS(alertRadius, lungeSpeed, hudPulse, hudPulseGrowTime, hudPulseHoldTime,
                hudPulseReturnTime, jumpOnShot, jumpSpeed, pushAlongFacing, pushAlongFacingAmount,
                noSelfProtection, shakePerShot, shakeGrowth, shakeLimit, shakeRecovery, rumble,
                rumbleStrength, rumbleDuration, overrideLookSensitivity, heldLookSensitivity),
         // In the hand.
         FIELDS(viewModelPrefab, worldModelPrefab, aimEmissionRate, recoilPositionKick,
                recoilRotationKick, recoilStiffness, sustainedKick, sustainedKickOffset,
                sustainedKickInterval, hideOthersWhileAiming, aimHideDuration, spawnsObject,
                spawnedObjectPrefab),
         // Effects and colours.
         FIELDS(muzzleEffectPrefab, muzzleEffectInterval, overrideMuzzleLight, muzzleLightA,
                muzzleLightB, tintModel, tintProjectile, tintMuzzleEffect, tintHitEffect,
                tintDetonationEffect, tintImpactEffect, tintSpawnedObject, modelTints,
                projectileTint, muzzleEffectTint, hitEffectTint, detonationEffectTint,
                impactEffectTint, spawnedObjectTint),
         // Sounds.
         FIELDS(soundMode, soundBank, fireSoundEvent, chargeStartSoundEvent, releaseSoundEvent,
                emptySoundEvent))

float WeaponItem::StartingAmmo() const { return statBase * *CheatCommands::weaponValueFactor; }
std::string WeaponItem::InfoText() const { return {}; }
Ref<GameObject> WeaponItem::PickProjectilePrefab() const { return projectilePrefab; }
Ref<GameObject> WeaponItem::TintedProjectilePrefab() { return projectilePrefab; }
Ref<GameObject> WeaponItem::SpawnMuzzleEffect() { return {}; }
Ref<GameObject> WeaponItem::SpawnHitEffect(const Transform&) { return {}; }
Ref<GameObject> WeaponItem::SpawnDetonationEffect(const Transform&) { return {}; }
Ref<GameObject> WeaponItem::SpawnImpactEffect(Vector3, Quaternion) { return {}; }
Ref<GameObject> WeaponItem::InstantiateSpawnedObject() const { return {}; }
void WeaponItem::TintRenderers(GameObject&) const {}
void WeaponItem::LoadSoundBank() const {}

}  // namespace halvorn

/*
 * Turns the settings of a weapon into what it does in the world: its damage, its push on what it
 * strikes, the projectile it fires and the effects it leaves. The fields are listed for the engine
 * first, and OnLoaded then caps counts and reports settings that can't work. Most effects take one
 * path: without a prefab nothing spawns, otherwise Tinted picks the prefab or a recoloured copy,
 * and ObjectPool brings it into the scene. Those copies are kept in the item and shared by all who
 * fire it, so a colour changed after the first use doesn't reach them.
 */
#include "halvorn/combat/weapons/WeaponItem.h"

#include "engine/base/Language.h"
#include "engine/base/Random.h"
#include "engine/base/Text.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Transform.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/SparedByName.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/lighting/lamps/LightIntensityFade.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/objectives/RunModifierDispatcher.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

// The names in these lists have to be members of the type they stand under, so a field renamed in
// the header has to be renamed here as well.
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

constexpr std::string_view kTexts = "Weapons";  // category

/// Each shot is a body of its own: with thousands at once nothing would move on.
void WeaponItem::OnLoaded() {
  constexpr int kMost = 100;
  // Each name goes with a pointer to its field, so that the loop can both report the field and
  // write to it. A projectilesPerShot of 250 is reported and then becomes 100.
  for (const auto& [name, count] :
       {std::pair{"projectilesPerShot", &projectilesPerShot}, {"splitCount", &splitCount}})
    if (*count > kMost) {
      // Reported before the count is cut, since the message quotes the old value.
      Resources::TellFault(*this, name, Text(name, " goes up to ", kMost, ", not to ", *count));
      *count = kMost;
    }
  // The most that a single shot can find: with a magazine no more than fits into it, and no more
  // than the weapon starts with. A magazineSize of 6 and a statBase of 30 give 6, so an
  // ammoPerShot of 8 is reported.
  const float most = HasMagazine() ? Mathf::Min(magazineSize, statBase) : statBase;
  // With an ammoPerSecond the test below fails only a weapon that holds nothing at all. Unlike the
  // counts above, these values are reported but left as they are.
  const float least = ammoPerSecond ? 0 : ammoPerShot;  // what pours takes what there is
  if (ammoPerShot > 0 && (most <= 0 || most < least))
    Resources::TellFault(*this, "ammoPerShot",
                         Text("It never fires: a shot takes ", ammoPerShot, " of the ", most,
                              " that it holds, by its statBase and magazineSize"));
  if (splits && !splitWeapon)
    Resources::TellFault(*this, "splits", "It splits into nothing without a splitWeapon");
}

// The cheat's factor scales only what he starts with; OnLoaded checks the plain statBase. With a
// factor of 2 a statBase of 30 gives 60.
float WeaponItem::StartingAmmo() const { return statBase * *CheatCommands::weaponValueFactor; }

// The amount left is used only if the weapon shows ammunition that doesn't come back by itself. It
// is rounded up, so 0.2 reads as 1 and 0 appears only when nothing is left.
std::string WeaponItem::InfoText(float ammoLeft) const {
  std::string amount;
  if (!ShowsAmmo())
    amount = Localizer::Translate("needs none", kTexts);
  else if (RegeneratesAmmo())
    amount = Localizer::Translate("comes back", kTexts);
  else
    amount = Text(Mathf::CeilToInt(ammoLeft));
  return Format(Localizer::Translate("Ammunition: {0}", kTexts), amount);
}

// Without an owner the damage stays as it is. An owner with a damageFactor of 1.5 makes 30 of 20.
float WeaponItem::DamageOf(const Ref<StunnableBody>& owner) const {
  return damage * (owner ? owner->damageFactor : 1);
}

// The way should have a length of 1, since it isn't normalized here and a longer one would push
// harder. A body that is kinematic wouldn't answer to a force, so it is passed over.
void WeaponItem::Push(const Collider& struck, Vector3 way, Vector3 point) const {
  const auto body = struck.AttachedRigidbody();
  if (body && !body->IsKinematic() && hitForce > 0 && !SparedByName::FromPushes(*body->gameObject))
    body->AddForceAtPosition(way * (hitForce * TimeScaleUtility::kStep), point, ForceMode::Impulse);
}

/// What only breaks off somebody is none.
void WeaponItem::ReportKill(const DamageableBody& body) {
  if (body.stunnableBody) RunModifierDispatcher::ForwardHit(body.stunnableBody, this);
}

Ref<GameObject> WeaponItem::PickProjectilePrefab() const {
  if (projectileVariants.empty()) return projectilePrefab;
  // One number more than there are variants, and the last stands for the plain projectilePrefab.
  // With 3 variants the index runs from 0 to 3, so each of the four is equally likely. Range has
  // to leave out its upper bound, or the index could pass the end.
  const int index = Random::Range(0, projectileVariants.size() + 1);
  return index == std::ssize(projectileVariants) ? projectilePrefab : projectileVariants[index];
}

// ---- In the weapon's colours -------------------------------------------------------------------

/// The prefab of an effect, or its copy in other colours, which is made once.
static Ref<GameObject> Tinted(Ref<GameObject> prefab, bool tints, const EffectColourScheme& scheme,
                              Ref<GameObject>& copy) {
  // The copy stays empty here, and SpawnMuzzleEffect relies on that to tell whether there is one.
  if (!tints || !prefab) return prefab;
  if (copy) return copy;
  // This fills the item's own field through the reference, so later calls return above.
  copy = EffectTint::CreateDormantCopy(prefab);
  // A prefab without an EffectTint is copied all the same but keeps its colours.
  if (auto tint = copy->GetComponent<EffectTint>()) tint->parts.Apply(scheme);
  return copy;
}

// Doesn't go through Tinted, because a projectile keeps its colourable parts in Projectile and not
// in an EffectTint. It covers projectilePrefab alone; PickProjectilePrefab hands out its choice
// untinted.
Ref<GameObject> WeaponItem::TintedProjectilePrefab() {
  if (!tintProjectile || !projectilePrefab) return projectilePrefab;
  if (tintedProjectile_) return tintedProjectile_;
  tintedProjectile_ = EffectTint::CreateDormantCopy(projectilePrefab);
  if (auto projectile = tintedProjectile_->GetComponent<Projectile>())
    projectile->tintedParts.Apply(projectileTint);
  return tintedProjectile_;
}

Ref<GameObject> WeaponItem::SpawnMuzzleEffect() {
  if (!muzzleEffectPrefab) return {};
  // Has to be asked before Tinted, which fills the field.
  const bool isNew = !tintedMuzzleEffect_;
  const auto prefab =
      Tinted(muzzleEffectPrefab, tintMuzzleEffect, muzzleEffectTint, tintedMuzzleEffect_);
  // The light is set once, on the fresh copy, and what is spawned from it later has it already.
  // The prefab itself is never written to, since other weapons may use it too.
  if (isNew && tintedMuzzleEffect_ && overrideMuzzleLight)
    if (auto fade = prefab->GetComponentInChildren<LightIntensityFade>(true)) {
      // The Light has to sit on the same object as the fade.
      fade->GetComponent<Light>()->intensity = muzzleLightA;
      fade->fadeDuration = muzzleLightB;
    }
  return ObjectPool::Spawn(prefab);
}

Ref<GameObject> WeaponItem::SpawnHitEffect(const Transform& at) {
  if (!hitEffectPrefab) return {};
  return ObjectPool::SpawnAt(
      Tinted(hitEffectPrefab, tintHitEffect, hitEffectTint, tintedHitEffect_), at.Position(),
      at.Rotation());
}

// The damage is written after SpawnAt has returned, so whatever the Explosion does while it spawns
// still sees the old value. With a detonationDamage of 60 it becomes 60; with 0 it is read from
// the original prefab, not from the spawned object, whose value may be left from an earlier use.
Ref<GameObject> WeaponItem::SpawnDetonationEffect(const Transform& at) {
  if (!detonationEffectPrefab) return {};
  const auto effect = ObjectPool::SpawnAt(Tinted(detonationEffectPrefab, tintDetonationEffect,
                                                 detonationEffectTint, tintedDetonationEffect_),
                                          at.Position(), at.Rotation());
  // It may come out of the pool, where another weapon has left it.
  if (const auto explosion = effect->GetComponent<Explosion>())
    explosion->damage = detonationDamage > 0
                            ? detonationDamage
                            : detonationEffectPrefab->GetComponent<Explosion>()->damage;
  else if (detonationDamage > 0)
    Resources::TellFault(*this, "detonationDamage",
                         "Its detonationDamage needs an Explosion on the detonationEffectPrefab");
  return effect;
}

Ref<GameObject> WeaponItem::SpawnImpactEffect(Vector3 position, Quaternion rotation) {
  if (!impactEffectPrefab) return {};
  return ObjectPool::SpawnAt(
      Tinted(impactEffectPrefab, tintImpactEffect, impactEffectTint, tintedImpactEffect_), position,
      rotation);
}

// Makes a new object each time instead of using the pool, so the colours go straight onto it and
// no tinted copy is kept. Colours changed later show on the next one.
Ref<GameObject> WeaponItem::InstantiateSpawnedObject() const {
  const auto object = Instantiate(spawnedObjectPrefab);
  const auto tint = object && tintSpawnedObject ? object->GetComponent<EffectTint>() : nullptr;
  if (tint) tint->parts.Apply(spawnedObjectTint);
  return object;
}

// Colours the very model it is given, so that should be one in the scene and not a shared prefab.
// Each tint goes to each renderer, 2 tints and 5 renderers making 10 calls; if two tints name the
// same property, the later one stays.
void WeaponItem::TintRenderers(GameObject& model) const {
  if (!tintModel) return;
  const auto renderers = model.GetComponentsInChildren<Renderer>();
  for (const ColourProperty& tint : modelTints)
    for (Renderer& renderer : Alive(renderers))
      SceneObjectUtility::SetMaterialColor(&renderer, tint.propertyName, tint.colour);
}

// A soundMode of 0 or an empty name means that there is no bank to load. It keeps no note of
// having asked, so a second call asks LoadBank again.
void WeaponItem::LoadSoundBank() const {
  const auto sounds = SoundEventManager::Instance();
  if (soundMode != 0 && !soundBank.empty() && sounds) sounds->LoadBank(soundBank);
}

}  // namespace halvorn

#pragma once

#include <string>
#include <vector>

#include "engine/scene/Layers.h"
#include "halvorn/combat/projectiles/ColourSchemes.h"
#include "halvorn/combat/weapons/LaunchSettings.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/util/objects/ColourProperty.h"

namespace halvorn {

class DamageableBody;
class StunnableBody;

/// A weapon, as its designer sees it: everything that its controller, its shots and its looks go
/// by. `assets/weapons/*.asset`; most of them begin with `"like": "weapons/..."` and say what
/// differs.
///
/// Times are seconds, ways metres, angles degrees unless told otherwise.
class WeaponItem : public ContentDefinition {
 public:
  // The trigger (WeaponUpkeep.cpp) and what it fires (WeaponFiring.cpp). By itself a press fires
  // once.
  bool automatic = false;              ///< fires on and on while it is held
  bool fireOnRelease = false;          ///< fires when it is let go
  bool detonateOnNextTrigger = false;  ///< the next pull blows up the shot that is still flying
  float fireInterval = 0;              ///< from one shot to the next
  int projectilesPerShot = 1;          ///< all at once; up to 100
  int salvoCount = 0;                  ///< shots that one pull fires one after another; 0 for one
  float salvoInterval = 0;             ///< between them
  int volleySize = 0;                  ///< shots until it has to rest; 0 for no end
  float volleyCooldown = 0;            ///< how long it rests then
  int useLimit = 0;                    ///< of its shots alive in the level at once; 0 for no limit

  // Ammunition (WeaponUpkeep.cpp): a reserve and, for some, a magazine that is filled from it.
  float statBase = 0;          ///< what it comes with, and the most it holds
  float ammoPerShot = 0;       ///< 0 never runs dry
  bool ammoPerSecond = false;  ///< ammoPerShot is the use of a second
  float magazineSize = 0;      ///< 0 for no magazine
  float reloadRate = 0;        ///< a second: into the magazine, or without one into the reserve
  float reloadDelay = 0;       ///< after a shot until that goes on

  // Where the shots go (WeaponFiring.cpp). Heat grows with each second of firing and falls back.
  float accuracy = 1;         ///< 0 strays up to 12.5 degrees to each side
  float fanSpacing = 0;       ///< between the shots fired at once; 1 is 25 degrees
  bool sweepPattern = false;  ///< the fan swings to and fro, nothing is left to chance
  float spreadGrowth = 0, spreadLimit = 0, spreadRecovery = 0;  ///< heat taken off the accuracy
  float delayGrowth = 0, delayLimit = 0, delayRecovery = 0;     ///< heat added to fireInterval
  float ownerRateChange = 0;   ///< a second of firing, added to StunnableBody::appearFraction
  float ownerRateFloor = 0.5;  ///< and never below that

  // The shot (Projectile.cpp).
  Ref<GameObject> projectilePrefab;                      ///< a Projectile or a beam
  std::vector<Ref<GameObject>> projectileVariants;       ///< each as likely as projectilePrefab
  float projectileSpeed = 0;                             ///< metres a second
  float projectileSpeedMin = 0, projectileSpeedMax = 0;  ///< random between these if the 2nd is set
  float projectileLifetime = 0;                          ///< 0 for no end
  float projectileLifetimeMin = 0, projectileLifetimeMax = 0;  ///< the same way
  float projectileGravity = 0;        ///< metres per second squared for each kilogram, downwards
  bool projectileNoGravity = false;   ///< leaves out the gravity that holds for all bodies
  float projectileDrag = 0;           ///< share of the speed lost a second
  bool expireInAreas = false;         ///< ends as soon as it is inside a room
  bool randomRotation = false;        ///< starts turned at random, and tumbles
  float spinRate = 0;                 ///< how fast, in degrees a second
  bool randomScale = false;           ///< of a random size
  Vector2 scaleRange = Vector2::One;  ///< from, to
  Ref<GameObject> expirySpawnPrefab;  ///< appears where its lifetime ends

  // How it flies (Projectile.cpp).
  bool homing = false;               ///< turns towards a target
  float homingTurnRate = 0;          ///< radians a second
  float homingRetargetInterval = 0;  ///< between two looks for one
  float homingSearchRadius = 0;      ///< how far ahead and how far to the sides it looks
  bool homeOnPlayer = false;
  bool homeOnAimPoint = false;              ///< follows what the player looks at
  float homingGiveUpAngle = 0;              ///< off its way, after a while; 0 never gives up
  float homingBlend = 1;                    ///< share of each turn that a PidRotationDriver gets
  Vector3 homingPidGains = {20, 0, 0.05f};  ///< for that driver
  bool accelerate = false;                  ///< from rampStartSpeed to projectileSpeed
  float rampStartSpeed = 0, rampDuration = 0;
  float rampDelay = 0;        ///< without one it has its full speed at once
  bool detachOnRamp = false;  ///< stays on the weapon until that delay is over
  bool spiral = false;
  float spiralRate = 0, spiralDelay = 0, spiralRampDuration = 0;

  // What it does to what it hits (ProjectileHits.cpp).
  float damage = 0;                ///< hit points
  float stunDuration = 0;          ///< of an actor
  float hitForce = 20000;          ///< newtons, for a step of physics
  float beamPushFactor = 0.5;      ///< how much the player is pushed, by shots too
  LayerMask hitMask;               ///< passes through all others without a word; empty for none
  bool endOnSurfaces = true;       ///< walls end it, and all that isn't on the surfaceMask
  bool stopOutsideMask = false;    ///< or else it stands still there
  LayerMask surfaceMask;           ///< layers whose things don't end it by themselves
  bool passThroughBodies = false;  ///< hurts bodies and flies on
  bool bounces = false;            ///< off walls
  int maxBounces = 0;
  bool stickOnHit = false;
  LayerMask stickLayers;             ///< empty for all
  bool stickOnlyIfSurvives = false;  ///< not in who dies of it
  Ref<GameObject> stuckVisualPrefab;
  bool attachedForce = false;  ///< an AttachedPushForce on it pushes and hurts on, as follows
  float attachedHitInterval = 0.5, attachedHitDamage = 0.1, attachedPushStrength = 0;
  Ref<GameObject> hitBodyTag;  ///< appears where a body breaks that it has killed

  // What it leaves (ProjectileHits.cpp), and what it splits into (ProjectileSpawner.cpp).
  Ref<GameObject> hitEffectPrefab;         ///< where it ends
  Ref<GameObject> hitMarkPrefab;           ///< on what it ends at
  Ref<GameObject> detonationEffectPrefab;  ///< a blast, wherever it ends
  float detonationDamage = 0;              ///< of that blast; 0 leaves it as it is
  bool splits = false;                     ///< into shots of another weapon
  Ref<WeaponItem> splitWeapon;
  int splitCount = 10;              ///< up to 100
  float splitSpawnOffset = 0.0001;  ///< from the middle
  bool splitOverrideSpeed = false;
  float splitSpeed = 0;
  bool splitFan = false;  ///< ahead, not to all sides
  float splitFanSpacing = 1, splitFanScale = 0;
  Ref<GameObject> splitEffectPrefab;

  // A beam in place of shots (BeamWeaponEffect.cpp).
  bool beam = false;
  float beamRange = 0;
  float beamHitInterval = 0.15;       ///< until the same body is hurt again
  bool continuousBeam = false;        ///< as long as the trigger is held
  bool beamGrabMode = false;          ///< seizes things instead of hurting them
  bool beamFollowsViewModel = false;  ///< or else it stands where it was fired
  LaunchSettings launchSettings;      ///< of what it has seized

  // A zone before the player that hurts by touch (ContactDamageZone.cpp).
  bool contactZone = false;
  bool continuousContactZone = false;  ///< as long as the trigger is held
  float contactZoneDuration = 0;
  float contactZoneOffset = 0;  ///< forwards
  Vector3 contactZoneSize = {2, 1, 1};
  float contactRehitInterval = 0.5;  ///< until the same body is hurt again
  float contactShake = 0;            ///< of the camera
  float contactOverrideA = -1;  ///< speed at which the player bounces off; -1 as the zone has it
  float contactOverrideB = -1;  ///< and with what force
  Ref<GameObject> impactEffectPrefab;
  bool impactAtMuzzle = false;

  // Thrown by hand: it sticks, pulls the player towards it and comes back.
  bool grapple = false;  ///< throws the ReturningThrownWeapon of its model
  float grappleReleaseDistance = 5, grappleEaseDistance = 35;
  float grappleHookSpeed = 300;  ///< metres a second
  float grapplePull = 0.12;      ///< metres a sixtieth of a second that he gains in each step

  // What a shot does to who fires it.
  float alertRadius = 50;  ///< who is this near hears it
  float lungeSpeed = 0;    ///< throws the player forwards; metres a sixtieth of a second
  bool hudPulse = false;   ///< marks on the screen give way to it, in seconds
  float hudPulseGrowTime = 0.2, hudPulseHoldTime = 0.2, hudPulseReturnTime = 1.5;
  bool jumpOnShot = false;  ///< throws the player up; its reserve grows only on the ground
  float jumpSpeed = 0;      ///< metres a sixtieth of a second
  bool pushAlongFacing = false;
  float pushAlongFacingAmount = 0;  ///< metres a sixtieth of a second; below 0 backwards
  bool noSelfProtection = false;    ///< else nothing hurts its owner while its object is seen
  float shakePerShot = 0;           ///< kick of the camera
  float shakeGrowth = 0, shakeLimit = 0, shakeRecovery = 0;  ///< heat added to it
  bool rumble = false;                                       ///< of the controller
  float rumbleStrength = 0.5, rumbleDuration = 0.25;
  bool overrideLookSensitivity = false;  ///< looks around slower while the trigger is held
  Vector2 heldLookSensitivity;

  // In the hand (WeaponController.cpp).
  Ref<GameObject> viewModelPrefab;   ///< has an ItemViewModel
  Ref<GameObject> worldModelPrefab;  ///< hangs on its muzzle and shines while it fires
  float aimEmissionRate = 0;         ///< of that one's particles; 0 for their own
  Vector3 recoilPositionKick = {0, 0, -0.035f};
  Vector3 recoilRotationKick = {-4, 0, 0};
  float recoilStiffness = 0.95;
  bool sustainedKick = false;  ///< further kicks while the trigger is held
  Vector3 sustainedKickOffset;
  float sustainedKickInterval = 0;
  bool hideOthersWhileAiming = false;   ///< no other weapon is seen or fired meanwhile
  float aimHideDuration = 0;            ///< the others come back after that time instead
  bool spawnsObject = false;            ///< true for none of the next one
  Ref<GameObject> spawnedObjectPrefab;  ///< on its owner's body, seen while it fires

  // Effects and colours.
  Ref<GameObject> muzzleEffectPrefab;
  float muzzleEffectInterval = 0;  ///< at least, between two
  bool overrideMuzzleLight = false;
  float muzzleLightA = 1, muzzleLightB = 0.3;  ///< brightness; how long it takes to go out
  bool tintModel = false, tintProjectile = false, tintMuzzleEffect = false, tintHitEffect = false,
       tintDetonationEffect = false, tintImpactEffect = false, tintSpawnedObject = false;
  std::vector<ColourProperty> modelTints;
  ProjectileColourScheme projectileTint;
  EffectColourScheme muzzleEffectTint, hitEffectTint, detonationEffectTint, impactEffectTint,
      spawnedObjectTint;

  // Sounds, by the names of their events.
  /// 0 silent, 1 fires aloud, 2 only as its spawned object appears, 3 and 4 the same with a held
  /// sound.
  int soundMode = 0;
  std::string soundBank;
  std::string fireSoundEvent;
  std::string chargeStartSoundEvent;  ///< begins while the trigger is held
  std::string releaseSoundEvent;      ///< and ends that
  std::string emptySoundEvent;        ///< with the last shot; "Finch" stands for Finch_Empty

  void OnLoaded() override;

  float StartingAmmo() const override;
  bool ShowsAmmo() const override { return ammoPerShot != 0; }
  bool IsConsumable() const override { return ShowsAmmo() && !RegeneratesAmmo(); }
  std::string InfoText() const override { return InfoText(StartingAmmo()); }
  std::string InfoText(float ammoLeft) const;
  bool Refills() const { return reloadRate > 0; }
  bool HasMagazine() const { return Refills() && magazineSize != 0; }
  bool RegeneratesAmmo() const { return Refills() && magazineSize == 0; }  ///< its reserve
  bool FiresOnPress() const { return !automatic && !fireOnRelease; }
  /// Its shot grows on the weapon before it leaves.
  bool Ripens() const { return accelerate && detachOnRamp && rampDelay > 0; }

  /// Hit points of one hit by him.
  float DamageOf(const Ref<StunnableBody>& owner) const;
  /// With its hitForce for a step of physics, if the thing is loose.
  void Push(const Collider& struck, Vector3 way, Vector3 point) const;
  /// To the level's objectives.
  void ReportKill(const DamageableBody& body);

  /// One of the projectile prefabs, at random.
  Ref<GameObject> PickProjectilePrefab() const;
  /// The projectile in the weapon's own colours.
  Ref<GameObject> TintedProjectilePrefab();

  // From the pool, in the weapon's colours if it has some. None without a prefab.
  Ref<GameObject> SpawnMuzzleEffect();
  Ref<GameObject> SpawnHitEffect(const Transform& at);
  Ref<GameObject> SpawnDetonationEffect(const Transform& at);
  Ref<GameObject> SpawnImpactEffect(Vector3 position,
                                    Quaternion rotation);  ///< of the contact zone

  Ref<GameObject> InstantiateSpawnedObject() const;
  void TintRenderers(GameObject& model) const;
  void LoadSoundBank() const;

 private:
  // Prefabs in its own colours, made when they are first needed.
  Ref<GameObject> tintedProjectile_, tintedMuzzleEffect_, tintedHitEffect_, tintedDetonationEffect_,
      tintedImpactEffect_;

  TYPE(WeaponItem, ContentDefinition)
};

}  // namespace halvorn

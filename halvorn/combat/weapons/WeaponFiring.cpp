// How a shot leaves a weapon.
#include "engine/base/Random.h"
#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/physics/Physics.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/HeldPhysicsObject.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/gadgets/CountdownCharge.h"
#include "halvorn/combat/projectiles/BeamWeaponEffect.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/combat/projectiles/GrappleHook.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/weapons/ContactDamageZone.h"
#include "halvorn/combat/weapons/InterfaceTargetBinding.h"
#include "halvorn/combat/weapons/ReturningThrownWeapon.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponBase.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponShooter.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/core/Words.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/hud/indicators/OffscreenIndicatorManager.h"
#include "halvorn/lighting/lamps/LightIntensityFade.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/saves/RunRecord.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/MainCameraHolder.h"
#include "halvorn/util/maths/MathHelpers.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

constexpr std::string_view kEmptySuffix = "_Empty";  // of the event with the last shot

bool WeaponController::TryFire(bool followUp) {
  const auto weapon = HeldWeapon();
  if (!weapon || !IsReady(*weapon, followUp)) return false;
  if (heldObject) {
    heldObject->Launch();
    SoundEventManager::PostEvent(weapon->fireSoundEvent, gameObject);
    nextFireTime = Time::time + weapon->fireInterval;
    return true;
  }
  if (!TakeNextModel()) return false;
  if (IsDry(*weapon)) {
    Click(*weapon);
    return false;
  }
  Fire(*weapon);
  return true;
}

bool WeaponController::IsReady(WeaponItem& weapon, bool followUp) {
  if (!isActiveAndEnabled() || !firePoint) return false;
  if (IsPutAway()) return false;
  if (const auto shot = std::exchange(detonatable_, {}).Target()) {
    shot->SetOff();
    return false;
  }
  const auto level = LevelManager::Instance();
  if (weapon.useLimit > 0 && level && level->liveShotCounts[&weapon] >= weapon.useLimit)
    return false;
  if (MustRest()) return false;
  UpdateSpread();
  if (!followUp && !heldBeam_ && nextFireTime > Time::time) return false;
  return !volley_.IsOver(weapon) && !StandsBack();
}

/// Another hand of the same owner that holds out a shield, and wants to be alone; none usually.
Ref<WeaponController> WeaponController::ShieldingHand() const {
  const auto other = ownerBody ? ownerBody->lastFiringController : nullptr;
  const bool isOut = other && other != Ref(this) && other->IsModelVisible() &&
                     other->HeldWeapon()->hideOthersWhileAiming;
  return isOut ? other : nullptr;
}

bool WeaponController::StandsBack() const {
  return IsPutAway() || (ShieldingHand() && ownerBody->IsShielded());
}

/// What he throws is on its way home, or has pulled him and draws breath.
bool WeaponController::MustRest() const {
  return thrown_ && (thrown_->IsReturning() || ammo < maxAmmo);
}

/// The next barrel, or the next model of a machine with several; false when all are shot off.
bool WeaponController::TakeNextModel() {
  if (models_.empty()) {
    if (!model_) return true;
    firePoint = model_->NextFirePoint();
    muzzlePoint = model_->MuzzlePoint();
    return true;
  }
  std::erase(models_, nullptr);
  const int count = EntryCount();
  if (count == 0) {
    volley_.Break(*HeldWeapon());
    return false;
  }
  modelIndex_ = (modelIndex_ + modelStep_) % count;
  // At random, but never the same one twice.
  modelStep_ = randomModelOrder && count > 1 ? Random::Range(1, count) : 1;
  model_ = models_[modelIndex_];
  firePoint = model_->NextFirePoint();
  return true;
}

Ref<Transform> WeaponController::NextMuzzle() const {
  const auto next = models_.empty() ? nullptr : models_[(modelIndex_ + modelStep_) % EntryCount()];
  return next ? next->MuzzlePoint() : nullptr;
}

// ---- Out of ammunition -------------------------------------------------------------------------

/// What a shot needs at least. What pours goes on to the last drop.
static float LeastAmmo(const WeaponItem& weapon) {
  constexpr float kRounding = 0.001f;  // so little ammunition is none
  return weapon.ammoPerSecond ? kRounding : weapon.ammoPerShot - kRounding;
}

bool WeaponController::IsDry(const WeaponItem& weapon) const {
  if (!isPlayer_ || !weapon.ShowsAmmo() || *CheatCommands::infiniteAmmo) return false;
  // Once it ran dry it needs a deep breath, or it would only splutter while it is held.
  constexpr float kBreath = 0.15f;
  const float least = LeastAmmo(weapon);
  const float needed = ranDry_ && weapon.automatic ? Mathf::Max(least, maxAmmo * kBreath) : least;
  return ammo < needed || (weapon.HasMagazine() && loadedAmmo < needed);
}

void WeaponController::Click(const WeaponItem& weapon) {
  const bool isSpent = ammo <= 0 && !weapon.RegeneratesAmmo();
  constexpr float kReminder = 10;  // seconds; who keeps the trigger down knows it
  if (isSpent || Time::time >= nextDryNotice_) {
    const auto notice = ShowNotice(isSpent                    ? "{0} is empty"
                                   : weapon.RegeneratesAmmo() ? "{0} is recharging"
                                                              : "{0} is reloading");
    if (!isSpent) EndOnceReady(notice);
    nextDryNotice_ = Time::time + kReminder;
  }
  RunRecord* run = SaveManager::CurrentRun();
  if (isSpent && run) run->RemoveEntry(heldItem);
  nextFireTime = Time::time + 1 + weapon.salvoCount * weapon.salvoInterval;
  salvo_.Break();
  SoundLibrary::PlayWeaponCue(gameObject);
  Recoil({0, 0, -0.035f}, {-4, 0, 0});
  EndFiring();
  glow_.TurnOff();
}

// ---- The shot ----------------------------------------------------------------------------------

void WeaponController::Recoil(Vector3 position, Vector3 rotation) {
  if (!weaponRig) return;
  // From where the last kick has brought it, without its speed: a row of them would swing it up.
  weaponRig->WeaponModel()->FirstPersonWeaponBase::StopSprings();
  weaponRig->recoilPositionForce = position;
  weaponRig->recoilRotationForce = rotation;
  weaponRig->ApplyRecoil();
}

/// On top of how he swings it as he walks.
void WeaponController::KickHand(const WeaponItem& weapon) {
  if (!weaponRig) return;
  FirstPersonWeaponBase& rig = *weaponRig->WeaponModel();
  rig.recoilPositionStiffness = weapon.recoilStiffness;
  rig.Refresh();
  Recoil(weapon.recoilPositionKick, weapon.recoilRotationKick);
  if (weaponRig->shellEjectPoint) weaponRig->EjectShell();
}

void WeaponController::BeginToRipen(WeaponItem& weapon) {
  ripening_ = &weapon;
  ripeTime_ = Time::time + weapon.rampDelay;
  Recoil(weapon.recoilPositionKick * -0.3f, weapon.recoilRotationKick * -0.3f);  // draws back
}

/// What has ripened on the weapon kicks, flashes and is heard as it leaves.
void WeaponController::LetRipeShotGo() {
  if (!ripening_ || Time::time < ripeTime_) return;
  const auto weapon = std::exchange(ripening_, {});
  if (weapon == HeldWeapon()) KickHand(*weapon);
  ShowShot(*weapon);
}

float WeaponController::ShareOfPauses() const {
  return 1 - (ownerBody ? ownerBody->fireRateBonus : 0);
}

float WeaponController::Pause(const WeaponItem& weapon) const {
  return ShareOfPauses() *
         (heat_.pause + weapon.fireInterval + weapon.salvoCount * weapon.salvoInterval);
}

/// A long frame has room for several shots: else a computer that stutters would cost him some.
void WeaponController::CatchUp(const WeaponItem& weapon) {
  constexpr float kStream = 0.02f;  // seconds; what pours has no shots to count
  while (!heldBeam_ && Pause(weapon) > kStream && nextFireTime <= Time::time && TryFire()) {
  }
}

void WeaponController::Fire(WeaponItem& weapon) {
  const bool ripens = weapon.Ripens();
  const bool pours = weapon.ammoPerSecond && isFiring_;  // one kick for all of it
  if (ripens)
    BeginToRipen(weapon);
  else if (!pours)
    KickHand(weapon);
  if (fireBinding) fireBinding->Fire(firePoint);
  if (firingObject_) ShowFiringObject(weapon);
  Spend(weapon);
  SetTimes(weapon);
  SpawnShots(weapon);
  if (ripens)
    SoundEventManager::PostEvent(weapon.chargeStartSoundEvent, firePoint->gameObject);
  else
    ShowShot(weapon);
  if (isPlayer_) TellPlayer(weapon);
  fired_();
  if (!model_) return;
  model_->PlayFire();
  if (!IsDry(weapon)) model_->PlayReady();
  model_->PlayMuzzleEffect();
}

void WeaponController::ShowFiringObject(const WeaponItem& weapon) {
  constexpr float kShown = 0.1f;  // seconds
  firingObjectHideTime_ = Time::time + kShown;
  ownerBody->lastFiringController = this;
  if (!weapon.noSelfProtection)
    ownerBody->shieldedUntil = Mathf::Max(ownerBody->shieldedUntil, firingObjectHideTime_);
  if (!IsModelVisible()) SoundEventManager::PostEvent(weapon.fireSoundEvent, gameObject);
  firingObject_->SetActive(true);
}

/// When it can fire again, and all that goes by its last shot.
void WeaponController::SetTimes(const WeaponItem& weapon) {
  const float now = Time::time;
  volley_.Count(weapon);
  salvo_.Count(weapon, weapon.salvoInterval * ShareOfPauses());
  nextFireTime = TimeScaleUtility::NextShot(nextFireTime, Pause(weapon));
  lastFireTime = now;
  refillTime_ = now + weapon.reloadDelay;
}

void WeaponController::Spend(const WeaponItem& weapon) {
  const auto level = LevelManager::Instance();
  const bool isFree = weapon.IsConsumable() && level && !level->gameplayActive;
  if (!weapon.ShowsAmmo() || *CheatCommands::infiniteAmmo || isFree) return;
  // What pours goes on for a moment after each pull, which tapping would have for nothing.
  constexpr float kRest = 0.1f;  // seconds
  const float poured = Time::deltaTime + (isPlayer_ && !isFiring_ ? kRest : 0);
  const float used = weapon.ammoPerShot * (weapon.ammoPerSecond ? poured : 1);
  ammo = Mathf::Max(0.f, ammo - used);
  if (ammo < LeastAmmo(weapon)) ranDry_ = true;
  if (weapon.HasMagazine()) loadedAmmo = Mathf::Max(0.f, loadedAmmo - used);
  RefreshHud();
  constexpr float kFew = 5;  // shots; who has no more in all knows where he is
  const bool isLow = ammo <= kFew && AmmoFraction() <= GameSettings::Instance()->lowAmmoFraction;
  if (isPlayer_ && isLow && maxAmmo > kFew && !weapon.ammoPerSecond)
    SoundEventManager::PostEvent("Weapon_Low", gameObject);
  const auto sounds = SoundLibrary::Instance();
  if (isPlayer_ && ammo == 0 && !weapon.emptySoundEvent.empty() && sounds)
    SoundEventManager::PostEventDelayed(weapon.emptySoundEvent + std::string(kEmptySuffix),
                                        sounds->gadgetDropDelay);
}

/// The fan swings to and fro.
void WeaponController::Sweep() {
  sweep += sweepStep_;
  if (std::fabs(sweep.x) > 1) sweepStep_.x = std::copysign(sweepStep_.x, -sweep.x);
  if (std::fabs(sweep.y) > 1) sweepStep_.y = std::copysign(sweepStep_.y, -sweep.y);
}

constexpr float kWidestStray = 12.5f;  // degrees to each side

float WeaponController::WidestStray() const {
  return kWidestStray * (1 - (ownerBody ? ownerBody->accuracyBonus : 0));
}

/// How far one of the shots leaves the aim, as pitch and yaw. A fan is meant to be that wide, also
/// for whoever aims better.
Vector2 WeaponController::Stray(const WeaponItem& weapon, int index) {
  const float place = index - (weapon.projectilesPerShot - 1) * 0.5f;
  const float fan = place * weapon.fanSpacing * 2 * kWidestStray;
  const float width = (1 - Mathf::Clamp01(weapon.accuracy - heat_.spread)) * WidestStray();
  const float pitch = Random::Range(-width, width), yaw = Random::Range(-width, width);
  if (weapon.sweepPattern) return sweep * fan;
  const float pitchSide = MathHelpers::RandomMinusOneOrZero();
  const float yawSide = MathHelpers::RandomMinusOneOrZero();
  return {pitchSide * fan + pitch, yawSide * fan + yaw};
}

constexpr float kPointBlank = 2;  // metres from the eye; a hand would shoot past small things there

/// What the player has in his sights; far off if it is only air.
static RaycastHit AimedAt(const Transform& eye) {
  constexpr float kFar = 1000;  // metres
  RaycastHit hit = Physics::Raycast(eye.Position(), eye.Forward(), kFar, kAimedLayers);
  if (!hit) {
    hit.normal = -eye.Forward();
    hit.distance = kFar;
  }
  hit.point = eye.Position() + eye.Forward() * Mathf::Max(kPointBlank, hit.distance);
  return hit;
}

bool WeaponController::IsInOwnBlast() const {
  const auto weapon = HeldWeapon();
  const auto charge = placedGadget_ ? placedGadget_->GetComponent<CountdownCharge>() : nullptr;
  const auto blast = weapon   ? weapon->detonationEffectPrefab
                     : charge ? charge->payloadPrefab
                              : nullptr;
  const float reach = Explosion::OwnReach(blast);
  const Ref<Camera> camera = *MainCameraHolder::MainCamera;
  if (reach == 0 || !camera || !MayPlayerFire() || IsPutAway()) return false;
  const auto shot = detonatable_.Target();
  if (charge || shot)
    return Explosion::WouldHurt(*ownerBody, blast,
                                (charge ? charge->transform : shot->transform)->Position());
  if (weapon->stickOnHit) return false;  // it waits there until he is clear
  constexpr float kBefore = 0.1f;        // metres
  const Transform& eye = *camera->transform;
  const RaycastHit hit = Physics::Raycast(eye.Position(), eye.Forward(), 2 * reach, kAimedLayers);
  return hit && Explosion::WouldHurt(*ownerBody, blast, hit.point + hit.normal * kBefore);
}

/// Where a machine's shot begins. Its barrel may reach into a wall or a floor, and what a shot
/// begins in doesn't stop it.
Vector3 WeaponController::BeforeWalls() const {
  const Vector3 muzzle = firePoint->Position();
  if (!ownerBody) return muzzle;
  constexpr float kThick = 0.3f;  // metres
  const Vector3 body = ownerBody->GetAimTransform()->Position();
  const LayerMask inTheWay = kSolidLayers | (isPlayer_ ? 0 : 1 << Layer::Player);
  const bool isBarred = Physics::CheckSphere(muzzle, kThick, kSolidLayers) ||
                        Physics::Linecast(body, muzzle, inTheWay);
  return isBarred ? body : muzzle;
}

constexpr float kThin = 0.05f;  // metres; half of most shots

static float RadiusOfShot(const Ref<WeaponItem>& weapon) {
  const auto prefab = weapon ? weapon->projectilePrefab : nullptr;
  const auto shot = prefab ? prefab->GetComponent<Projectile>() : nullptr;
  return shot ? Mathf::Max(shot->radius, kThin) : kThin;
}

WeaponController::AimLine WeaponController::Aim() const {
  const Ref<Camera> camera = *MainCameraHolder::MainCamera;
  if (!isPlayer_ || !camera) return {BeforeWalls(), firePoint->Rotation()};
  const Transform& eye = *camera->transform;
  Vector3 start = (muzzlePoint ? muzzlePoint : firePoint)->Position();
  const RaycastHit aimed = AimedAt(eye);
  const Vector3 arm = start - eye.Position(), target = aimed.point, way = target - start;
  constexpr float kBefore = 0.3f, kFlattest = 0.01f;  // metres
  // It touches a floor that it grazes long before it is there; but not a wall right beside him.
  constexpr float kGrazed = 0.2f;  // of its way to what he sees
  const float slope = Mathf::Max(kFlattest, -Vector3::Dot(way.Normalized(), aimed.normal));
  const float length = way.Magnitude() - Mathf::Max(0.f, kPointBlank - aimed.distance);
  const float clear = length - kBefore - Mathf::Min(kThin / slope, length * kGrazed);
  // A blade is wide enough to meet what is right before him, and would spin through his eye.
  const bool isThrown = HeldWeapon() && HeldWeapon()->grapple;
  // Whatever stands that near would never be hit; and an edge beside the muzzle, past which he
  // looks, is not in his way.
  if ((aimed.distance <= kPointBlank && !isThrown) ||
      Physics::CheckSphere(start, RadiusOfShot(HeldWeapon()), kAimedLayers) ||
      Physics::Raycast(eye.Position(), arm, arm.Magnitude(), kAimedLayers) ||
      (clear > 0 && Physics::SphereCast(start, kThin, way, clear, kAimedLayers))) {
    constexpr float kAhead = 1.2f;  // metres; nearer, its wings and trail would fill the picture
    const float ahead = isThrown ? Mathf::Min(kAhead, aimed.distance / 2) : 0;
    start = eye.Position() + eye.Forward() * ahead;
  }
  return {start, Quaternion::LookRotation(target - start)};
}

void WeaponController::SpawnShots(WeaponItem& weapon) {
  if (weapon.sweepPattern) Sweep();
  if (heldBeam_) return;  // it goes on
  if (weapon.contactZone) Touch();
  Ref<Projectile> first;
  if (thrown_)
    thrown_->Use();
  else if (weapon.projectilePrefab)
    first = SpawnAll(weapon);
  const auto level = LevelManager::Instance();
  if (weapon.useLimit <= 0 || !level) return;
  if (first)
    first->CountAsUse();
  else
    ++level->liveShotCounts[&weapon];  // nothing gives this one back
}

/// The first one, if it is something that flies.
Ref<Projectile> WeaponController::SpawnAll(WeaponItem& weapon) {
  Ref<Projectile> first;
  const auto [start, aim] = Aim();
  for (int i = 0; i < weapon.projectilesPerShot; ++i) {
    const Vector2 stray = Stray(weapon, i);
    const auto shot = SpawnShot(weapon, start, aim * Quaternion::Euler(stray.x, stray.y, 0));
    if (i == 0) first = shot->GetComponent<Projectile>();
  }
  if (first && weapon.detonateOnNextTrigger) detonatable_ = PooledRef<Projectile>(first);
  return first;
}

/// Hurts what is right before its owner, for a while.
void WeaponController::Touch() {
  if (!contactZone_) contactZone_ = ownerBody->GetComponentInChildren<ContactZoneDriver>(true);
  if (!contactZone_ || !contactZone_->zone) return;
  contactZone_->Activate(this);
  contactZone_->zone->ApplyWeaponBounce(*this);
}

Ref<GameObject> WeaponController::SpawnShot(WeaponItem& weapon, Vector3 start,
                                            Quaternion rotation) {
  const auto prefab =
      weapon.tintProjectile ? weapon.TintedProjectilePrefab() : weapon.PickProjectilePrefab();
  const auto model = prefab->GetComponent<Projectile>();
  const bool isPooled = model && !model->noPooling;
  const auto shot = isPooled ? ObjectPool::Spawn(prefab) : Instantiate(prefab);
  shot->SetActive(true);
  shot->transform->SetPositionAndRotation(start, rotation);
  const auto root = transform->Root();
  if (const auto projectile = shot->GetComponent<Projectile>()) {
    projectile->SetOwner(ownerBody);
    projectile->Setup(&weapon, this);
    projectile->Launch();
    if (!keepOwnerCollisions) projectile->PassThrough(root);
    // In the hand itself, as its weapon may be changed meanwhile.
    if (weapon.Ripens())
      projectile->RipenOn(ownFirePoint_ ? ownFirePoint_ : firePoint,
                          (muzzlePoint ? muzzlePoint : firePoint)->Position());
  } else if (const auto beam = shot->GetComponent<BeamWeaponEffect>()) {
    if (weapon.continuousBeam) heldBeam_ = shot;
    beam->Begin(this);
  } else {
    if (!keepOwnerCollisions) SceneObjectUtility::IgnoreCollisions(shot, root->gameObject);
    const auto sinks = shot->GetComponents<ProjectileSourceSink>();
    for (ProjectileSourceSink& sink : Alive(sinks)) sink.SetSource(ownerBody, &weapon);
    if (ownerBody)
      NamedHandlerRegistry::Call<void(Ref<Transform>)>(shot->transform, MessageNames::kOwner,
                                                       ownerBody->transform);
    if (const auto hook = shot->GetComponent<GrappleHook>()) hook->Launch(this);
  }
  return shot;
}

// ---- What is seen and felt of it ---------------------------------------------------------------

void WeaponController::ShowShot(WeaponItem& weapon) {
  ShowMuzzleEffect(weapon);
  if (weapon.soundMode == 1 || weapon.soundMode == 3)
    SoundEventManager::PostEvent(weapon.fireSoundEvent, firePoint->gameObject);
  if (!isPlayer_ || !SaveManager::Options().cameraShake) return;
  FirstPersonCameraRig& eye = *PlayerCharacter::Instance()->cameraRig;
  constexpr float kView = 0.1f;  // of what turns the weapon
  if (!weapon.ammoPerSecond)
    eye.Punch(weapon.recoilRotationKick.x * kView,
              weapon.recoilRotationKick.z * kView * (Looks::Chance().value() < 0.5f ? 1 : -1));
  if (weapon.shakePerShot > 0)
    eye.AddForce2(Looks::Chance().onUnitSphere() * (weapon.shakePerShot * 0.75f + heat_.shake));
}

/// How much a shot of the player's lights the place. Those that follow each other quickly, from
/// whichever hand, hardly do: near a wall, the whole picture would flash more often than is safe.
static float ShareOfLight() {
  constexpr float kRest = 0.8f;  // real seconds; after them it does in full
  static Static<float> lastTime;
  const float now = Time::unscaledTime;
  const float rest = Mathf::Clamp01((now - std::exchange(*lastTime, now)) / kRest);
  return rest * rest * rest;
}

void WeaponController::ShowMuzzleEffect(WeaponItem& weapon) {
  if (!weapon.muzzleEffectPrefab || Time::time < nextMuzzleEffectTime_) return;
  const Ref<Transform> muzzle = model_ ? model_->MuzzlePoint() : firePoint;
  // Who fires from several at once shows it at each.
  if (std::exchange(flashedMuzzle_, muzzle) == muzzle && Time::time == nextMuzzleEffectTime_)
    return;
  nextMuzzleEffectTime_ = Time::time + weapon.muzzleEffectInterval;
  const auto flash = weapon.SpawnMuzzleEffect()->transform;
  flash->SetParent(muzzle, false);
  flash->SetLocalPosition({});
  flash->SetLocalRotation(Quaternion::Identity);
  flash->SetLocalScale(weapon.muzzleEffectPrefab->transform->LocalScale() *
                       Looks::Chance().Range(0.6f, 1.2f));
  if (const auto light = flash->GetComponentInChildren<LightIntensityFade>(); light && isPlayer_)
    light->Restart(ShareOfLight());
}

void WeaponController::TellPlayer(const WeaponItem& weapon) {
  PlayerCharacter& player = *PlayerCharacter::Instance();
  if (weapon.jumpOnShot)
    player.SetThrottleLift(weapon.jumpSpeed);
  else if (weapon.pushAlongFacing)
    player.PushAlongFacing(weapon.pushAlongFacingAmount);
  if (weapon.lungeSpeed > 0) {
    constexpr float kHop = 0.04f;  // metres a step; the ground would brake him
    player.ApplyDashImpulse(weapon.lungeSpeed);
    if (player.motor->Grounded() && player.hub->MotorThrottle.Get().y * Time::timeScale < kHop)
      player.SetThrottleLift(kHop);
    if (const auto marks = OffscreenIndicatorManager::Instance(); marks && weapon.hudPulse)
      marks->Pulse(weapon.hudPulseGrowTime, weapon.hudPulseHoldTime, weapon.hudPulseReturnTime);
  }
  if (weapon.alertRadius > 0) player.MakeNoise(weapon.alertRadius);
}

}  // namespace halvorn

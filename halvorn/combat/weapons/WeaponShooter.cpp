/*
 * Fires a simple gun: TryFire checks the clock, then Fire books the next shot and sets off sound,
 * projectiles, flash and shell, each at once or through the scheduler after its own delay. A
 * delayed step reads positions and settings as they are when it runs, not as they were at the
 * pull. Update keeps the muzzle position that shots and shells start from by default. The flash is
 * one object, made on first use and shown again for later shots, while projectiles are
 * instantiated anew and shells come from a pool.
 */
#include "halvorn/combat/weapons/WeaponShooter.h"

#include <algorithm>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Random.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/core/LayerUtility.h"
#include "halvorn/core/TimerScheduler.h"
#include "halvorn/core/Words.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/objects/DebugMarker.h"
#include "halvorn/util/objects/FrameworkUtility.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(WeaponShooter,
         FIELDS(spawnPoint, fireInterval, projectilePrefab, projectileScale, projectileSpawnDelay,
                projectileCount, projectileSpread, rootIsSource, muzzleFlashPrefab,
                muzzleFlashPoint, muzzleFlashPosition, muzzleFlashScale, muzzleFlashFadeSpeed,
                muzzleFlashDelay, shellPrefab, shellEjectPoint, shellEjectPosition,
                shellEjectDirection, shellScale, shellEjectVelocity, shellEjectSpin,
                shellEjectDelay, fireSound, fireSoundPitch, fireSoundDelay))

void WeaponShooter::Awake() {
  // The spawn point is used without a null check from here on, so this fallback must come before
  // its position is read below.
  if (!spawnPoint) spawnPoint = gameObject;
  FrameworkBehaviour::Awake();
  controller_ = CachedRoot()->GetComponentInChildren<CharacterController>();
  firePosition_ = spawnPoint->transform->Position();
  ResetFireTime();
  LimitDelay();
}

void WeaponShooter::LimitDelay() {
  // Only ever shortens the delay, so that a pull's projectiles are out before the next pull is
  // due: with an interval of 0.3, a delay of 0.5 becomes 0.2.
  projectileSpawnDelay = std::min(projectileSpawnDelay, fireInterval - 0.1f);
}

void WeaponShooter::Start() {
  if (!muzzleFlashPoint)
    muzzleFlashPoint = FrameworkUtility::FindChildByName(transform, "Muzzle flash");
  if (!shellEjectPoint) FindShellEjectPoint();
}

void WeaponShooter::FindShellEjectPoint() {
  shellEjectPoint = FrameworkUtility::FindChildByName(transform, "Shells");
}

/// Made when it is first needed.
Ref<GameObject> WeaponShooter::MuzzleFlash() {
  if (muzzleFlash_ || !muzzleFlashPrefab) return muzzleFlash_;
  const auto point = muzzleFlashPoint ? muzzleFlashPoint : spawnPoint->transform;
  muzzleFlash_ = FrameworkUtility::Instantiate(muzzleFlashPrefab, point->Position(),
                                               spawnPoint->transform->Rotation());
  muzzleFlash_->transform->SetParent(point);
  // This offset counts from the spawn point, so it can only be set once the flash has its parent.
  if (!muzzleFlashPoint) muzzleFlash_->transform->SetLocalPosition(muzzleFlashPosition);
  muzzleFlash_->transform->SetLocalScale(muzzleFlashScale);
  muzzleFlash_->SendMessage(FlashMessages::kFadeSpeed, muzzleFlashFadeSpeed);
  return muzzleFlash_;
}

void WeaponShooter::OnEnable() {
  FrameworkBehaviour::OnEnable();
  // Asks the field and not MuzzleFlash(), which would make a flash before the first shot.
  if (muzzleFlash_) muzzleFlash_->SetActive(true);
}

void WeaponShooter::OnDisable() {
  FrameworkBehaviour::OnDisable();
  if (muzzleFlash_) muzzleFlash_->SetActive(false);
}

void WeaponShooter::Update() { firePosition_ = spawnPoint->transform->Position(); }

void WeaponShooter::Refresh() {
  ReloadParameters();
  // Has to follow the reload, which may bring back a delay that is too long.
  LimitDelay();
}

// ---- A shot ------------------------------------------------------------------------------------

bool WeaponShooter::TryFire() {
  if (!CanFire()) return false;
  Fire();
  return true;
}

void WeaponShooter::Fire() {
  SetNextFireTime(fireInterval);
  const auto after = [](float delay, const Delegate<void()>& part) {
    // Parts without a delay run within this call, in the order below; the others leave it to the
    // scheduler.
    if (delay == 0)
      part();
    else
      TimerScheduler::Schedule(delay, part);
  };
  after(fireSoundDelay, Bind<&WeaponShooter::PlayFireSound>(this));
  after(projectileSpawnDelay, Bind<&WeaponShooter::SpawnProjectiles>(this));
  after(muzzleFlashDelay, Bind<&WeaponShooter::ShowMuzzleFlash>(this));
  after(shellEjectDelay, Bind<&WeaponShooter::EjectShell>(this));
}

void WeaponShooter::SetNextFireTime(float seconds) {
  nextFireTime_ = TimeScaleUtility::NextShot(nextFireTime_, seconds);
}

Quaternion WeaponShooter::FireRotation() { return spawnPoint->transform->Rotation(); }
int WeaponShooter::FireSeed() { return Random::Range(0, 100); }

void WeaponShooter::PlayFireSound() {
  const auto speaker = CachedAudioSource();
  if (!speaker) return;
  speaker->pitch =
      Looks::Chance().Range(fireSoundPitch.x, fireSoundPitch.y) * TimeScaleUtility::SoundPace();
  speaker->clip = fireSound;
  speaker->Play();
}

void WeaponShooter::SpawnProjectiles() {
  if (!projectilePrefab) return;
  // Called once per pull, however many projectiles follow, and before position and rotation are
  // read, so a handler can still change the aim.
  if (onFire.IsAlive()) onFire();
  Vector3 position = FirePosition();
  const RaycastHit player = Physics::Linecast(transform->Position(), position, 1 << Layer::Player);
  // The root is compared so that the one who carries the gun doesn't count as an obstacle to his
  // own shots.
  if (SceneObjectUtility::IsLineBlocked(transform->Position(), position) ||
      (player && player.collider->transform->Root() != CachedRoot()))
    position = transform->Position();  // its muzzle is in a wall, or past him
  fireRotation_ = FireRotation();
  const int seed = FireSeed();
  const Ref<Transform> source = rootIsSource ? CachedRoot() : transform;
  for (int i = 1; i <= projectileCount; ++i) {
    const auto shot = FrameworkUtility::Instantiate(projectilePrefab, position, fireRotation_);
    NamedHandlerRegistry::Call<void(Ref<Transform>)>(shot->transform, MessageNames::kOwner, source);
    shot->transform->SetLocalScale(Vector3::One * projectileScale);
    // The stray depends on nothing but the seed and the projectile's number: seed 7 gives the
    // streams 7, 14 and 21. Swapping the two draws below would change each pattern.
    RandomStream dice(seed * i);
    const auto roll = static_cast<float>(dice.Range(0, 360));
    const float yaw = dice.Range(-projectileSpread, projectileSpread);
    // The roll comes first and turns the axis that the yaw goes around, so shots stray in all
    // directions and not just sideways. A yaw of 5 degrees goes to the side with a roll of 0, but
    // up or down with a roll of 90.
    shot->transform->SetRotation(fireRotation_ * Quaternion::AngleAxis(roll, Vector3::Forward) *
                                 Quaternion::AngleAxis(yaw, Vector3::Up));
  }
}

void WeaponShooter::ShowMuzzleFlash() {
  if (!MuzzleFlash()) return;
  if (muzzleFlashPoint)
    muzzleFlash_->transform->SetPositionAndRotation(muzzleFlashPoint->Position(),
                                                    spawnPoint->transform->Rotation());
  muzzleFlash_->SendMessage(FlashMessages::kShow);
}

void WeaponShooter::EjectShell() {
  if (!shellPrefab) return;
  const Transform& from = *spawnPoint->transform;
  // Takes firePosition_ itself, so a subclass that overrides FirePosition() moves its shots but
  // not its shells.
  const Vector3 position = shellEjectPoint
                               ? shellEjectPoint->Position()
                               : firePosition_ + from.TransformDirection(shellEjectPosition);
  const auto shell = ObjectPool::SpawnAt(shellPrefab, position, from.Rotation());
  shell->transform->SetLocalScale(Vector3::One * shellScale);
  LayerUtility::SetLayerRecursive(*shell, Layer::Shell, false);
  const auto body = shell->GetComponent<Rigidbody>();
  if (!body) return;
  const Vector3 way = shellEjectPoint ? shellEjectPoint->Forward()
                                      : transform->TransformDirection(shellEjectDirection);
  // Normalized, so the direction's length doesn't matter; as an impulse it moves heavy shells
  // less: 0.2 gives 0.1 kg a speed of 2.
  body->AddForce(way.Normalized() * shellEjectVelocity, ForceMode::Impulse);
  // Independent of mass, so that each shell keeps up with a running shooter.
  if (controller_) body->AddForce(controller_->velocity, ForceMode::VelocityChange);
  if (shellEjectSpin <= 0) return;
  const Vector3 spin =
      Looks::Chance().rotation().EulerAngles() * (shellEjectSpin * TimeScaleUtility::kStep);
  body->AddRelativeTorque(Looks::Chance().value() > 0.5f ? -spin : spin, ForceMode::Impulse);
}

// ---- For developers ----------------------------------------------------------------------------

void WeaponShooter::ShowAimDebug() {
  if (!aimLine_) aimLine_ = DebugMarker::CreateThin(nullptr);
  if (!aimMark_) aimMark_ = DebugMarker::CreateSmall(nullptr);
  Transform& line = *aimLine_->transform;
  line.SetPositionAndRotation(FirePosition(), FireRotation());
  const auto hit =
      Physics::Raycast(line.Position(), line.Forward(), 1000, FirstPersonMotor::kCollisionMask);
  // A hit behind the root is ignored, and the mark stays where it was.
  if (hit && CachedRoot()->InverseTransformPoint(hit.point).z > 0)
    aimMark_->transform->SetPosition(hit.point);
}

}  // namespace halvorn

#pragma once

#include "engine/base/Delegate.h"
#include "halvorn/core/FrameworkBehaviour.h"

namespace engine {
class AudioClip;
class CharacterController;
}  // namespace engine

namespace halvorn {

/// What a muzzle flash is told by whoever fires.
struct FlashMessages {
  static constexpr std::string_view kShow = "Flash", kHide = "HideFlash",
                                    kFadeSpeed = "SetFadeSpeed";  ///< takes a float
};

/// A simple gun: fires whenever it is told to and its time has come. It throws its shots, shows a
/// flash, casts out a shell and is heard, each after a delay of its own.
///
/// Weapons that have an asset go by WeaponController instead. Seconds, metres, degrees.
class WeaponShooter : public FrameworkBehaviour {
 public:
  Ref<GameObject> spawnPoint;  ///< shots leave here; itself if none
  float fireInterval = 0.3f;

  Ref<GameObject> projectilePrefab;
  float projectileScale = 1;
  float projectileSpawnDelay = 0;  ///< at least 0.1 shorter than the interval
  int projectileCount = 1;
  float projectileSpread = 0;  ///< to each side
  bool rootIsSource = true;    ///< shots belong to its root, not to itself

  Ref<GameObject> muzzleFlashPrefab;  ///< made once; see FlashMessages
  Ref<Transform> muzzleFlashPoint;    ///< or a child named "Muzzle flash"
  Vector3 muzzleFlashPosition;        ///< without such a point, from where shots leave
  Vector3 muzzleFlashScale = Vector3::One;
  float muzzleFlashFadeSpeed = 0.075f;  ///< in 1/60 s
  float muzzleFlashDelay = 0;

  Ref<GameObject> shellPrefab;
  Ref<Transform> shellEjectPoint;  ///< or a child named "Shells"; they leave forwards
  Vector3 shellEjectPosition{1, 0, 1}, shellEjectDirection{1, 1, 1};  ///< without such a point
  float shellScale = 1;
  float shellEjectVelocity = 0.2f;  ///< as an impulse
  float shellEjectSpin = 0;
  float shellEjectDelay = 0;

  Ref<AudioClip> fireSound;
  Vector2 fireSoundPitch = Vector2::One;  ///< from, to
  float fireSoundDelay = 0;

  Delegate<void()> onFire;  ///< before the shots of a pull

  bool CanFire() const { return Time::time >= nextFireTime_; }
  bool TryFire();  ///< whether it did
  virtual void Fire();
  virtual void SetNextFireTime(float seconds);
  void ResetFireTime() { nextFireTime_ = Time::time; }
  void Refresh();  ///< takes over changed settings
  virtual void EjectShell();
  /// Done by itself at the start; also when another model hangs on it.
  void FindShellEjectPoint();
  /// Shows where it aims.
  void ShowAimDebug();

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;
  void OnEnable() override;
  void OnDisable() override;

  // Where shots go.
  virtual Vector3 FirePosition() const { return firePosition_; }
  virtual Quaternion FireRotation();
  virtual int FireSeed();  ///< two shots with the same one stray alike

  virtual void PlayFireSound();
  virtual void SpawnProjectiles();
  virtual void ShowMuzzleFlash();

  Ref<GameObject> MuzzleFlash();
  Quaternion fireRotation_;  ///< of the last shot

 private:
  void LimitDelay();

  Ref<CharacterController> controller_;  ///< shells go along with it
  Ref<GameObject> muzzleFlash_;
  float nextFireTime_ = 0;
  Vector3 firePosition_;  ///< in this frame
  Ref<GameObject> aimLine_, aimMark_;

  TYPE(WeaponShooter, FrameworkBehaviour)
};

}  // namespace halvorn

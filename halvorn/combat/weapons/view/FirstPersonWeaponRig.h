#pragma once

#include "halvorn/core/FrameworkBehaviour.h"

namespace engine {
class AudioClip;
class Collider;
struct RaycastHit;
}  // namespace engine

namespace halvorn {

class FirstPersonCameraRig;
class FirstPersonWeaponModel;
class WeaponController;

/// A blade for near: it sits on the model of a weapon and strikes with each pull of its trigger.
/// The weapon is raised, swung, and a moment later whatever stands before the eye is hit.
///
/// Each strike takes another of its own profiles, but the last one, so that no two are alike.
/// Seconds, metres; forces as in FirstPersonWeaponModel.
class FirstPersonWeaponRig : public FrameworkBehaviour {
 public:
  /// Profiles of the hand that holds it, on while the blade is raised and while it is swung.
  static constexpr std::string_view kReadyState = "Raised", kSwingState = "Swung";

  float attackInterval = 1;
  float windUpTime = 0.5f;  ///< until the swing
  float swingTime = 0.5f;   ///< if it meets nothing
  float impactDelay = 0.11f;
  bool randomProfiles = true;

  Vector3 swingPositionForce{-0.5f, -0.1f, 0.3f}, swingRotationForce{50, -25, 0};  ///< to the left
  int swingForceFrames = 50;

  // The blow.
  float meleeDamage = 5;
  float hitRadius = 0.3f, hitRange = 2;
  float hitForce = 1000;  ///< newtons, for 0.02 s
  Ref<GameObject> impactEffectPrefab, secondImpactEffectPrefab;
  Ref<GameObject> extraImpactEffectPrefab;
  float extraEffectChance = 0.1f;

  // How the weapon feels it.
  Vector3 impactPositionForce{0.01f, 0.03f, -0.05f}, impactRotationForce;
  Vector3 impactRecoilPositionForce, impactRecoilRotationForce{0, 0, 10};

  std::vector<Ref<AudioClip>> swingSounds, impactSounds;
  Vector2 swingPitchRange{0.5f, 1.5f}, impactPitchRange{1, 1.5f};

  /// Strikes if it may.
  void TryAttack();

 protected:
  void Start() override;
  void OnDisable() override;
  void OnDeactivated() override { Destroy(gameObject); }  ///< its last blow has rung out

 private:
  void PickRandomProfile();
  void Swing();
  void Impact();
  Vector3 Shoulder();  ///< from where he strikes
  RaycastHit FindBefore();
  RaycastHit FindPassed();
  void ApplyHit(const RaycastHit& hit);
  void SpawnImpactEffects(const RaycastHit& hit);
  void PlayImpactReaction();
  void EndSwing();
  void ScheduleReset();
  void ResetAttack();
  void SetHandState(std::string_view name, bool active);

  Ref<FirstPersonWeaponModel> weapon_;
  Ref<FirstPersonCameraRig> eye_;
  Ref<WeaponController> controller_;
  Ref<Collider> target_;  ///< whom he struck at; may be none
  float nextAttackTime_ = 0;
  int lastProfile_ = 0;
  ScheduledCallbackHandle step_;  ///< what comes next in this strike

  TYPE(FirstPersonWeaponRig, FrameworkBehaviour)
};

}  // namespace halvorn

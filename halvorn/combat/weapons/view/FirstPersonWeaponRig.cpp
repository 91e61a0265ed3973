/*
 * Carries a melee strike through a chain of timed callbacks: TryAttack raises the blade, Swing
 * throws it forward, Impact looks for something to hit, and ResetAttack takes the hand back to
 * rest. The stages share the handle step_, through which OnDisable cancels what is still to come.
 * The target seen when the trigger is pulled is kept until the impact, in case it has slipped out
 * of the line by then. Swing and Impact check again that the weapon is in hand and otherwise end
 * the strike early.
 */
#include "halvorn/combat/weapons/view/FirstPersonWeaponRig.h"

#include <algorithm>

#include "engine/audio/AudioClip.h"
#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/projectiles/SeenSurface.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponModel.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/core/TimerScheduler.h"
#include "halvorn/effects/triggers/RandomPitchAudio.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(FirstPersonWeaponRig,
         FIELDS(attackInterval, windUpTime, swingTime, impactDelay, randomProfiles,
                swingPositionForce, swingRotationForce, swingForceFrames, meleeDamage, hitRadius,
                hitRange, hitForce, impactEffectPrefab, secondImpactEffectPrefab,
                extraImpactEffectPrefab, extraEffectChance, impactPositionForce,
                impactRotationForce, impactRecoilPositionForce, impactRecoilRotationForce,
                swingSounds, impactSounds, swingPitchRange, impactPitchRange))

void FirstPersonWeaponRig::Start() {
  ReloadParameters();
  weapon_ = GetComponentInParent<FirstPersonWeaponModel>();
  eye_ = CachedRoot()->GetComponentInChildren<FirstPersonCameraRig>();
  const auto model = GetComponent<ItemViewModel>();
  // Without an owner no trigger is listened to; a strike then needs a direct call of TryAttack.
  if (!model || !model->owner) return;
  controller_ = model->owner;
  controller_->AddFiredListener(Bind<&FirstPersonWeaponRig::TryAttack>(this));
}

/// Put away in the middle of a strike.
void FirstPersonWeaponRig::OnDisable() {
  FrameworkBehaviour::OnDisable();
  // Otherwise the next stage would still come due on a weapon that has been put away.
  step_.Cancel();
  if (!weapon_) return;
  SetHandState(kReadyState, false);
  SetHandState(kSwingState, false);
}

// These profiles belong to the weapon model; the random ones in PickRandomProfile belong to this
// object.
void FirstPersonWeaponRig::SetHandState(std::string_view name, bool active) {
  weapon_->SetProfileActive(name, active);
}

// ---- A strike ----------------------------------------------------------------------------------

void FirstPersonWeaponRig::TryAttack() {
  if (!isActiveAndEnabled()) return;  // put away, it only rings out
  if (!weapon_ || !weapon_->IsViewModelVisible() || Time::time < nextAttackTime_) return;
  if (const auto hub = weapon_->Hub(); !hub || hub->SelectSlot.IsActive()) return;
  // Counted from the pull of the trigger, not from the blow: with the defaults the blow falls
  // after 0.61 s, and 0.39 s of waiting remain.
  nextAttackTime_ = Time::time + attackInterval;
  const auto aimed = FindBefore().collider;
  // Only something with health is remembered, so a wall in front leaves FindPassed nothing to
  // find.
  target_ = aimed && HealthComponent::FindFor(aimed) ? aimed : nullptr;
  // Picked before windUpTime is read, so the timing and forces of this strike can come from the
  // profile.
  if (randomProfiles) PickRandomProfile();
  SetHandState(kSwingState, false);
  SetHandState(kReadyState, true);
  TimerScheduler::Schedule(windUpTime, Bind<&FirstPersonWeaponRig::Swing>(this), &step_);
}

/// Seldom the same one twice.
void FirstPersonWeaponRig::PickRandomProfile() {
  // The last profile is left out of the draw: five give a count of 4. The lower bound of 1 keeps a
  // single profile usable.
  const int count = std::max(1, static_cast<int>(profiles.size()) - 1);
  int next;
  // A repeat is drawn again half of the time. With four to choose from, its chance falls from 1 in
  // 4 to 1 in 7.
  do next = Looks::Chance().Range(0, count);
  while (count > 1 && next == lastProfile_ && Looks::Chance().value() < 0.5f);
  lastProfile_ = next;
  ReloadParameters();
  SetProfileActive(profiles[next].name, true);
}

/// He puts it away for an edge or a lever, and strikes nobody any more when he is dead.
static bool IsInHand() {
  const auto player = PlayerCharacter::Instance();
  // With no player there is nobody whose hands could be busy, so the strike goes on.
  return !player || (player->HasFreeHands() && !player->IsDead());
}

void FirstPersonWeaponRig::Swing() {
  if (!IsInHand()) return ResetAttack();
  RandomPitchAudio::PlayOneShot(CachedAudioSource(), swingSounds, swingPitchRange);
  SetHandState(kReadyState, false);
  SetHandState(kSwingState, true);
  // The forces are written for a weapon on the right. On the left the default push of (-0.5, -0.1,
  // 0.3) becomes (0.5, -0.1, 0.3), and the turn of (50, -25, 0) becomes (50, 25, 0).
  const float side = weapon_->positionOffset.x < 0 ? -1 : 1;  // of the hand that holds it
  // Slow motion spreads the swing over more frames: 50 become 100 at half speed. The floor of 0.1
  // stops the growth at 500 and keeps a zero out of the division.
  weapon_->AddSoftForce(Vector3::Scale(swingPositionForce, {side, 1, 1}),
                        Vector3::Scale(swingRotationForce, {1, side, side}),
                        Mathf::RoundToInt(swingForceFrames / Mathf::Max(Time::timeScale, 0.1f)));
  TimerScheduler::Schedule(impactDelay, Bind<&FirstPersonWeaponRig::Impact>(this), &step_);
}

// The body's place at the height of the eye, so a camera shifted sideways or forwards doesn't move
// the start of the strike.
Vector3 FirstPersonWeaponRig::Shoulder() {
  Vector3 place = CachedRoot()->Position();
  place.y = eye_->transform->Position().y;
  return place;
}

/// He hits what he looks at, and be it between two shields; or else what is beside it.
RaycastHit FirstPersonWeaponRig::FindBefore() {
  constexpr LayerMask kUntouched = 1u << Layer::IgnoreRaycast | 1u << Layer::ThrownWeapon |
                                   1u << Layer::HiddenSegment | 1u << Layer::Shell |
                                   1u << Layer::Player;
  const Vector3 from = Shoulder(), way = eye_->transform->Forward();
  const RaycastHit hit = Physics::Raycast(from, way, hitRange, ~kUntouched);
  // The thin ray wins only if it meets something with health; that lets him strike through a
  // narrow gap which the sphere would catch on.
  if (hit && HealthComponent::FindFor(hit.collider)) return hit;
  const RaycastHit beside = Physics::SphereCast(from, hitRadius, way, hitRange, ~kUntouched);
  // What the ray met without health, such as a wall, counts only if the sphere finds nothing.
  return beside ? beside : hit;
}

/// Whoever leaps at somebody right before him slides off and past, and has him at his side as the
/// blade comes down.
RaycastHit FirstPersonWeaponRig::FindPassed() {
  // The target may have gone or been switched off since the trigger was pulled.
  if (!target_ || !target_->enabled()) return {};
  const Vector3 from = Shoulder(), point = target_->ClosestPoint(from);
  const float distance = Vector3::Distance(from, point);
  if (distance > hitRange || SceneObjectUtility::IsLineBlocked(from, point)) return {};
  const auto body = target_->AttachedRigidbody();
  // Filled in by hand, as no cast was made: the normal points from the body back to the shoulder,
  // and the transform is the rigidbody's where there is one.
  return {target_,
          body,
          body ? body->transform : target_->transform,
          point,
          (from - point).Normalized(),
          distance};
}

void FirstPersonWeaponRig::Impact() {
  if (!IsInHand()) return ResetAttack();
  RaycastHit hit = FindBefore();
  // The remembered target goes before a hit without health, but if it can't be reached that hit
  // still stands.
  if (!hit || !HealthComponent::FindFor(hit.collider))
    if (const auto passed = FindPassed()) hit = passed;
  if (hit) {
    SpawnImpactEffects(hit);
    ApplyHit(hit);
    PlayImpactReaction();
  } else {
    // A miss lets the swing run out: 0.5 - 0.11 leaves 0.39 s by default. A hit skips this and
    // stops the swing at once.
    TimerScheduler::Schedule(swingTime - impactDelay, Bind<&FirstPersonWeaponRig::EndSwing>(this),
                             &step_);
  }
}

void FirstPersonWeaponRig::ApplyHit(const RaycastHit& hit) {
  // Kinematic bodies don't answer to forces. The force acts as an impulse over one step: 1000 N
  // for 0.02 s is 20 newton seconds.
  if (hit.rigidbody && !hit.rigidbody->IsKinematic())
    hit.rigidbody->AddForceAtPosition(
        eye_->transform->Forward() * (hitForce * TimeScaleUtility::kStep), hit.point,
        ForceMode::Impulse);
  const auto owner = controller_ ? controller_->ownerBody : nullptr;
  const auto health = HealthComponent::FindFor(hit.collider);
  // Something without health is still reported, by the object of its collider.
  DamageableBody::TellIfItHolds(owner, *(health ? health->gameObject : hit.collider->gameObject));
  if (health)
    health->ApplyDamage({.amount = meleeDamage * (owner ? owner->damageFactor : 1),
                         .instigator = CachedRoot(),
                         .source = transform,
                         .cause = controller_ ? controller_->heldItem : nullptr,
                         .point = hit.point,
                         .normal = hit.normal});
}

void FirstPersonWeaponRig::SpawnImpactEffects(const RaycastHit& hit) {
  auto seen = SeenSurface::At(*hit.collider, hit.point, hit.normal, hit.point - Shoulder());
  // If no seen surface is found, the effects fall back on the plain hit.
  if (!seen) seen = {hit.point, hit.normal, hit.transform};
  const bool isExtra = Looks::Chance().value() < extraEffectChance;
  for (const auto& prefab :
       {impactEffectPrefab, isExtra ? extraImpactEffectPrefab : nullptr, secondImpactEffectPrefab})
    if (prefab) ObjectPool::SpawnAt(prefab, seen.point, Quaternion::LookRotation(seen.normal));
  RandomPitchAudio::PlayOneShot(CachedAudioSource(), impactSounds, impactPitchRange);
}

void FirstPersonWeaponRig::PlayImpactReaction() {
  constexpr float kJolt = 1.1f, kLean = 0.8f;  // degrees of the view
  eye_->Punch(kJolt, Looks::Chance().Range(-kLean, kLean));
  // The swing is halted first, so that the jolt isn't mixed with what is left of it.
  weapon_->StopSprings();
  weapon_->AddForce(impactPositionForce, impactRotationForce);
  weapon_->AddRecoilForce(impactRecoilPositionForce, impactRecoilRotationForce);
  ScheduleReset();
}

void FirstPersonWeaponRig::EndSwing() {
  weapon_->StopSprings();
  ScheduleReset();
}

void FirstPersonWeaponRig::ScheduleReset() {
  // Hits and misses both come through here; the short wait keeps the swung state on a moment
  // longer.
  TimerScheduler::Schedule(0.05f, Bind<&FirstPersonWeaponRig::ResetAttack>(this), &step_);
}

// Both states are switched off because the strike may end at any stage, raised or swung.
void FirstPersonWeaponRig::ResetAttack() {
  SetHandState(kReadyState, false);
  SetHandState(kSwingState, false);
  if (randomProfiles) ReloadParameters();
}

}  // namespace halvorn

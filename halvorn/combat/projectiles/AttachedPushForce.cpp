/*
 * Hurts the body that a stuck shot hangs on at a fixed interval, and pushes its rigidbody along
 * the way the shot was launched. AttachToParent finds both targets above the parent and restarts
 * the hit timer; it runs at Start, on Configure and when Update notices another parent. Update
 * deals the damage, FixedUpdate the push, and LateUpdate turns the shot to its push.
 */
#include "halvorn/combat/projectiles/AttachedPushForce.h"

#include <algorithm>

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/weapons/WeaponItem.h"

namespace halvorn {

DESCRIBE(AttachedPushForce, FIELDS(hitInterval, hitDamage, pushForce, randomStartOffset),
         NEEDS(Projectile))

void AttachedPushForce::Start() {
  projectile_ = GetComponent<Projectile>();
  AttachToParent();
}

void AttachedPushForce::Configure(const WeaponItem& weapon) {
  hitInterval = weapon.attachedHitInterval;
  hitDamage = weapon.attachedHitDamage;
  pushForce = weapon.attachedPushStrength;
  AttachToParent();
}

void AttachedPushForce::AttachToParent() {
  attachedParent_ = transform->Parent();
  targetBody_ = attachedParent_ ? attachedParent_->GetComponentInParent<DamageableBody>() : nullptr;
  targetRigidbody_ = attachedParent_ ? attachedParent_->GetComponentInParent<Rigidbody>() : nullptr;
  // Drawn from the current interval, which is why Configure has to attach again after changing it.
  hitTimer_ = randomStartOffset ? Random::Range(0.f, hitInterval) : 0;
}

void AttachedPushForce::Update() {
  if (attachedParent_ != Ref<Transform>(transform->Parent())) AttachToParent();
  if (!targetBody_) return;
  hitTimer_ += Time::deltaTime;
  if (hitTimer_ <= hitInterval) return;
  // The rest is kept, so the average rate holds: with an interval of 1, a hit at 1.02 leaves 0.02
  // for the next. A frame deals one hit at most.
  hitTimer_ -= hitInterval;
  const auto owner = projectile_ ? projectile_->Owner() : nullptr;
  if (const auto weapon = projectile_ ? projectile_->Weapon() : nullptr)
    targetBody_->TakeHit(hitDamage * (owner ? owner->damageFactor : 1), transform->Position(),
                         -transform->Forward(), weapon, owner);
  else
    targetBody_->TakeDamage(hitDamage);
}

/// Onwards, as the shot flew; none while it pushes nothing.
Vector3 AttachedPushForce::Way() const {
  const bool pushes = targetBody_ && targetRigidbody_ && projectile_ && pushForce > 0;
  return pushes ? projectile_->LaunchVelocity().Normalized() : Vector3::Zero;
}

/// Light things no faster than heavy ones, however many push them.
void AttachedPushForce::FixedUpdate() {
  constexpr float kFastest = 3;  // metres a second
  const Vector3 way = Way();
  if (way == Vector3::Zero) return;
  // Negative when the body already moves faster than that along the way; then nothing is added,
  // and nothing brakes it either.
  const float missing = kFastest - Vector3::Dot(targetRigidbody_->Velocity(), way);
  const auto all = targetRigidbody_->GetComponentsInChildren<AttachedPushForce>();
  const float share = missing * targetRigidbody_->Mass() / std::max<std::size_t>(all.size(), 1);
  // The impulse is capped by this shot's share of what is missing. A 2 kg body at 1 m/s lacks 2
  // m/s, or 4 newton seconds; two shots may add 2 each, but a force of 50 gives only 1 in a step
  // of 0.02 s.
  const float push = Mathf::Min(Time::fixedDeltaTime * pushForce, share);
  if (push > 0)
    targetRigidbody_->AddForceAtPosition(way * push, transform->Position(), ForceMode::Impulse);
}

/// It is seen to face where it pushes, however what it sits on turns between two steps.
void AttachedPushForce::LateUpdate() {
  const Vector3 way = SmoothMotion::BackOf(*transform).Inverse().MultiplyVector(Way());
  // Without a push there is no direction to look in, so the rotation stays as it is.
  if (way != Vector3::Zero) transform->SetRotation(Quaternion::LookRotation(way));
}

}  // namespace halvorn

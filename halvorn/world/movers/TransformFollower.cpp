/*
 * Holds several ways to keep one object with another without making it a child. Plain followers
 * copy the target's place each frame, by themselves or through a manager that runs them in order.
 * A stuck thing stores its pose relative to the target and rebuilds it in LateUpdate until the
 * target goes. A floating one is pulled by changes to its velocity in the physics step.
 */
#include "halvorn/world/movers/TransformFollower.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/combat/projectiles/Projectile.h"

namespace halvorn {

DESCRIBE(TransformFollower,
         FIELDS(target, followInUpdate, followInLateUpdate, copyRotation, useManager, order),
         MUST_HAVE(target))
DESCRIBE(TransformFollowerManager)
DESCRIBE(StickToTarget, FIELDS(gravityOnRelease, releaseCollider))
DESCRIBE(ParentSpringFollower, FIELDS(deadZone, turnRate, maxPull, pullRamp), NEEDS(Rigidbody))

// ---- Following ---------------------------------------------------------------------------------

void TransformFollower::Follow() {
  if (!target) return;
  transform->SetPosition(SmoothMotion::SeenPlace(*target));
  if (copyRotation) transform->SetRotation(target->Rotation());
}

bool TransformFollower::IsManaged() const {
  return useManager && TransformFollowerManager::Instance();
}

void TransformFollower::Start() {
  // Registered once, here, so the manager has to exist by then. From then on the follower's own
  // updates do nothing and the manager calls Follow.
  if (IsManaged()) TransformFollowerManager::Instance()->Register(this);
}
void TransformFollower::Update() {
  if (followInUpdate && !IsManaged()) Follow();
}
void TransformFollower::LateUpdate() {
  if (followInLateUpdate && !IsManaged()) Follow();
}

void TransformFollowerManager::Register(Ref<TransformFollower> follower) {
  // Drops dead entries, which the search below would otherwise dereference, and the follower
  // itself, so that registering twice moves it instead of doubling it.
  std::erase_if(followers_, [&](const auto& it) { return !it || it == follower; });
  // Goes before the first higher order, so equals keep the order they came in: a new 1 among 0, 1,
  // 3 lands right before the 3. A later change of order counts only after registering again.
  const auto place = std::find_if(followers_.begin(), followers_.end(),
                                  [&](const auto& it) { return it->order > follower->order; });
  followers_.insert(place, follower);
}

void TransformFollowerManager::Update() {
  for (TransformFollower& follower : Alive(followers_))
    if (follower.isActiveAndEnabled() && follower.followInUpdate) follower.Follow();
}
void TransformFollowerManager::LateUpdate() {
  for (TransformFollower& follower : Alive(followers_))
    if (follower.isActiveAndEnabled() && follower.followInLateUpdate) follower.Follow();
}

// ---- Sticking ----------------------------------------------------------------------------------

void StickToTarget::Attach(Ref<GameObject> hit) {
  if (!hit) return Release();
  target_ = hit->transform;
  // Takes over the other one's target, so that things stuck on each other all ride on the same
  // body and not on one another.
  if (const auto other = hit->GetComponent<StickToTarget>(); other && other->target_)
    target_ = other->target_;
  attached_ = true;
  place_ = target_->InverseTransformPoint(transform->Position());
  // The turn against the target, which LateUpdate multiplies back: with the target at 90 degrees
  // and this at 120 about the same axis, 30 is kept, and a target at 180 gives 210.
  rotation_ = Quaternion::Inverse(target_->Rotation()) * transform->Rotation();
}

/// After whatever moves the target.
void StickToTarget::LateUpdate() {
  if (!attached_) return;
  // A target that is merely switched off counts as gone too.
  if (!target_ || !target_->gameObject->activeInHierarchy()) return Release();
  transform->SetPositionAndRotation(target_->TransformPoint(place_),
                                    target_->Rotation() * rotation_);
  SmoothMotion::ShowOn(*target_, transform);
}

void StickToTarget::Release() {
  // Attach reads this field from others of its kind, so a loose one must not pass on an old
  // target.
  target_ = {};
  attached_ = false;
  if (releaseCollider) releaseCollider->SetEnabled(true);
  if (const auto shot = GetComponent<Projectile>()) shot->ComeLoose();
  const auto body = GetComponent<Rigidbody>();
  if (!body) return;
  body->SetConstraints(Rigidbody::kFreezeNone);
  if (gravityOnRelease) body->useGravity = true;
}

// ---- Floating ----------------------------------------------------------------------------------

void ParentSpringFollower::Awake() {
  body_ = GetComponent<Rigidbody>();
  target_ = transform->Parent();
}

void ParentSpringFollower::FixedUpdate() {
  if (!body_ || !target_) return;
  const Vector3 way = target_->Position() - body_->Position();
  if (way.Magnitude() > deadZone) {
    // With a pullRamp of 1 the pull takes a second outside the dead zone to reach 1. Inside it the
    // pull drops to 0, but the velocity stays.
    if (pull_ < maxPull) pull_ += Time::deltaTime * pullRamp;
    body_->SetVelocity(body_->Velocity() + way.Normalized() * (pull_ * Time::deltaTime));
  } else {
    pull_ = 0;
  }
  body_->SetRotation(
      Quaternion::Slerp(body_->Rotation(), target_->Rotation(), Time::deltaTime * turnRate));
}

}  // namespace halvorn

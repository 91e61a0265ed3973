/*
 * Swaps the player's body between animation and physics on the hub's death events, and carries the
 * first-person eye along. Start records the limbs' pose, which SetRagdoll(false) puts back.
 * OnStart_Dead hands his speed to the limbs and seeds the eye's state; from then on FixedUpdate
 * keeps the head's place and turn, and LateUpdate blends from these to the present ones. While he
 * lives, LateUpdate only notes where the eye is, for the fall to start from.
 */
#include "halvorn/player/body/BodyRagdollSwitch.h"

#include <algorithm>
#include <utility>

#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/body/FirstPersonBodyAnimator.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(BodyRagdollSwitch, FIELDS(head, headFollowSeconds, velocityForceScale),
         CALLS(OnStart_Dead, OnStop_Dead))

void BodyRagdollSwitch::OnEnable() {
  if (!hub_) hub_ = transform->Root()->GetComponentInChildren<PlayerEventHubBase>();
  if (hub_) hub_->Register(this);
}
void BodyRagdollSwitch::OnDisable() {
  if (hub_) hub_->Unregister(this);
}

void BodyRagdollSwitch::Start() {
  animator_ = GetComponent<Animator>();
  bodyAnimator_ = GetComponent<FirstPersonBodyAnimator>();
  eye_ = transform->Root()->GetComponentInChildren<FirstPersonCameraRig>();
  for (const auto& body : GetComponentsInChildren<Rigidbody>())
    parts_.push_back({body, body->gameObject->AddComponent<SmoothMotion>(),
                      body->transform->LocalPosition(), body->transform->LocalRotation()});
  colliders_ = GetComponentsInChildren<Collider>();
  // Colliders on the PlayerBody layer are dropped here, so SetRagdoll leaves them as they are,
  // whether he stands or falls.
  std::erase_if(colliders_, [](auto& it) { return it->gameObject->layer == Layer::PlayerBody; });
  if (!parts_.empty() && !colliders_.empty() && animator_ && bodyAnimator_)
    return SetRagdoll(false);
  Log::Error("A body that falls limp needs limbs with colliders, and whoever moves them", this);
  SetEnabled(false);
}

void BodyRagdollSwitch::SetRagdoll(bool on) {
  if (animator_) animator_->SetEnabled(!on);
  if (bodyAnimator_) bodyAnimator_->SetEnabled(!on);
  if (const auto walker = transform->Root()->GetComponentInChildren<CharacterController>())
    walker->SetEnabled(!on);
  for (const Part& part : parts_) {
    if (!part.body) continue;
    part.body->SetKinematic(!on);
    part.glide->SetEnabled(on);
    if (on) continue;
    part.body->transform->SetLocalPosition(part.position);
    part.body->transform->SetLocalRotation(part.rotation);
  }
  for (Collider& collider : Alive(colliders_)) collider.SetEnabled(on);
}

/// Whoever dies on the run falls on in that direction.
void BodyRagdollSwitch::OnStart_Dead() {
  constexpr float kFastest = 8;                   // metres a second, also out of a dash
  const Vector3 velocity = hub_->Velocity.Get();  // before he stops walking
  // Only the speed set on the limbs is capped: at 12 metres a second they get 8, plus the lift's,
  // while the impulse below still scales with 12.
  speedBefore_ = Vector3::ClampMagnitude(velocity, kFastest);
  if (const auto player = PlayerCharacter::Instance()) speedBefore_ += player->LiftVelocity();
  // Has to come before the loop, as a kinematic body takes neither velocity nor force.
  SetRagdoll(true);
  for (const Part& part : parts_) {
    if (!part.body) continue;
    part.body->SetVelocity(speedBefore_);
    part.body->AddForce(velocity * (velocityForceScale * TimeScaleUtility::kStep),
                        ForceMode::Impulse);
  }
  fallTime_ = Time::time;
  if (!eye_ || !head) return;
  RememberHead();
  // Between fixed steps the head has no earlier place to blend from, so one is made up: at 5
  // metres a second and steps of 0.02 seconds it lies 0.1 metres back.
  if (!Time::inFixedStep) headBefore_ -= speedBefore_ * Time::fixedDeltaTime;
  look_ = eye_->transform->Rotation();
  begins_ = true;
}

void BodyRagdollSwitch::OnStop_Dead() { SetRagdoll(false); }

/// Whoever falls deep is pressed into the floor for a moment, and would see below it.
static Vector3 SeenFrom(const Transform& head) {
  constexpr float kRoom = 0.08f, kFree = 0.25f;  // metres; above his chest, which is pressed, too
  const Vector3 eye = head.Position(), from = head.Parent()->Position() + Vector3::Up * kFree;
  const Vector3 way = eye - from;
  const RaycastHit ground =
      Physics::Raycast(from, way, way.Magnitude() + kRoom, FirstPersonMotor::kCollisionMask);
  if (!ground) return eye;
  // An eye 0.03 metres below the floor lacks 0.11 and ends 0.08 above it; one further off than
  // 0.08 gets a negative number, which the maximum turns into no shift.
  const float lacking = kRoom - Vector3::Dot(eye - ground.point, ground.normal);
  return eye + ground.normal * std::max(0.f, lacking);
}

void BodyRagdollSwitch::FixedUpdate() {
  if (head && hub_ && hub_->Dead.IsActive()) RememberHead();
}

/// It falls in fixed steps, and his eye glides from one to the next.
void BodyRagdollSwitch::RememberHead() {
  headBefore_ = SeenFrom(*head->transform);
  turnBefore_ = head->transform->Rotation();
}

void BodyRagdollSwitch::LateUpdate() {
  if (!hub_ || !head || !eye_) return;
  if (!hub_->Dead.IsActive()) {
    eyeBefore_ = eye_->transform->Position();  // within a step it is ahead of what he sees
    return;
  }
  if (!hub_->FirstPersonView.Get()) return;
  const float step = Time::stepProgress;
  const Vector3 place = Vector3::Lerp(headBefore_, SeenFrom(*head->transform), step);
  // His eye goes on as it went, and over to his head meanwhile.
  if (std::exchange(begins_, false)) eyeBefore_ += speedBefore_ * Time::deltaTime - place;
  constexpr float kTime = 0.3f, kFastestTurn = 240;  // seconds; degrees a second
  // Grows from 0 to 1, so neither place nor look jumps: after 0.15 seconds it is 0.5, which leaves
  // half the eye's offset and lets the look turn at 120 degrees a second.
  const float way = Mathf::SmoothStep(0, 1, (Time::time - fallTime_) / kTime);
  if (Time::time < fallTime_ + headFollowSeconds)
    look_ = Quaternion::RotateTowards(
        look_, Quaternion::Slerp(turnBefore_, head->transform->Rotation(), step),
        kFastestTurn * way * Time::deltaTime);
  // Here eyeBefore_ is an offset from the head, no longer a place in the world; the first frame of
  // the fall converts it. The place keeps following the head even after the look has stopped
  // turning.
  eye_->transform->SetPositionAndRotation(place + eyeBefore_ * (1 - way), look_);
}

}  // namespace halvorn

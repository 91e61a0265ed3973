#include "halvorn/player/body/BodyRagdollSwitch.h"

#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/body/FirstPersonBodyAnimator.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"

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
    parts_.push_back({body, body->transform->LocalPosition(), body->transform->LocalRotation()});
  colliders_ = GetComponentsInChildren<Collider>();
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
    if (on) continue;
    part.body->transform->SetLocalPosition(part.position);
    part.body->transform->SetLocalRotation(part.rotation);
  }
  for (Collider& collider : Alive(colliders_)) collider.SetEnabled(on);
}

void BodyRagdollSwitch::OnStart_Dead() {
  const Vector3 force = hub_->Velocity.Get() * velocityForceScale;  // before he stops walking
  SetRagdoll(true);
  for (const Part& part : parts_)
    if (part.body) part.body->AddForce(force);
  fallTime_ = Time::time;
  if (!eye_) return;
  eyeBefore_ = eye_->transform->Position();
  lookBefore_ = eye_->transform->Rotation();
}

void BodyRagdollSwitch::OnStop_Dead() { SetRagdoll(false); }

/// The head falls in fixed steps.
void BodyRagdollSwitch::FixedUpdate() {
  if (!head) return;
  headBefore_ = head->transform->Position();
  turnBefore_ = head->transform->Rotation();
}

void BodyRagdollSwitch::LateUpdate() {
  if (!hub_ || !hub_->Dead.IsActive() || !head || !eye_ || !hub_->FirstPersonView.Get()) return;
  const float step = Time::stepProgress;
  const Vector3 place = Vector3::Lerp(headBefore_, head->transform->Position(), step);
  if (Time::time < fallTime_ + headFollowSeconds)
    look_ = Quaternion::Slerp(turnBefore_, head->transform->Rotation(), step);
  constexpr float kTime = 0.3f;  // seconds in which his eye goes over to his head
  const float way = Mathf::SmoothStep(0, 1, (Time::time - fallTime_) / kTime);
  eye_->transform->SetPositionAndRotation(Vector3::Lerp(eyeBefore_, place, way),
                                          Quaternion::Slerp(lookBefore_, look_, way));
}

}  // namespace halvorn

/*
 * Points one bone of the body along the hub's aim direction, late in the frame. Start stores the
 * bone's rest pose and the body's axes, and AimStep builds on both, so Start switches the
 * component off when it can't fill them.
 */
#include "halvorn/player/body/BodyAimHelper.h"

#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

DESCRIBE(BodyAimHelper, FIELDS(aimBone, pitchOffset, yawOffset, rollOffset))

void BodyAimHelper::Start() {
  bone_ = (aimBone ? aimBone : gameObject)->transform;
  animator_ = GetComponentInParent<Animator>();
  hub_ = transform->Root()->GetComponentInChildren<PlayerEventHubBase>();
  const auto above = bone_->Parent();
  if (!above || !animator_ || !hub_) {
    Log::Error("An arm that aims must hang on the body of a player", this);
    return SetEnabled(false);
  }
  rest_ = bone_->LocalRotation();
  // Brings world directions into the space of the bone above; were that bone turned just like the
  // animator's object, both references would stay plain forward and up.
  const Quaternion turn = Quaternion::Inverse(above->Rotation()) * animator_->transform->Rotation();
  forwardReference_ = turn * Vector3::Forward;
  upReference_ = turn * Vector3::Up;
}

void BodyAimHelper::LateUpdate() {
  if (Time::timeScale != 0 && !hub_->Dead.IsActive()) AimStep();
}

void BodyAimHelper::AimStep() {
  // Starting from rest keeps one frame's turn from adding to the last, and leaves the arm at rest
  // on the early return.
  bone_->SetLocalRotation(rest_);
  const bool aims = animator_->GetBool("Armed") || animator_->GetBool("Aim");
  if (!aims || animator_->GetBool("Climbing") || animator_->GetBool("OutOfControl")) return;
  bone_->SetRotation(SpatialMath::AlignRotation(
      bone_->Rotation(), bone_->Parent()->Rotation(), hub_->AimDirection.Get(), 1,
      forwardReference_, upReference_, Quaternion::Euler(pitchOffset, yawOffset, rollOffset)));
}

}  // namespace halvorn

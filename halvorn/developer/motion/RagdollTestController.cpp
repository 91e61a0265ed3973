/*
 * Moves a figure between animated, limp and recovering from keys or pad. MakeLimp turns the
 * ragdoll on, releases the rigs and switches the animator and both blends off; Recover reverses
 * this and triggers a state whose progress Fade turns into blend weights. The rigs' release value,
 * 0 or 1, is also the record of whether the figure is limp, so E picks its action from
 * IsRigDriven.
 */
#include "halvorn/developer/motion/RagdollTestController.h"

#include "engine/animation/Animator.h"
#include "engine/base/Time.h"
#include "engine/input/Input.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/bodies/PoseBlend.h"
#include "halvorn/animation/bodies/PoseKeeper.h"
#include "halvorn/animation/kit/SpringFollowers.h"
#include "halvorn/animation/limbs/SegmentRig.h"
#include "halvorn/effects/showcase/ShowcaseHands.h"

namespace halvorn {

DESCRIBE(RagdollTestController,
         FIELDS(fallenBlend, standBlend, poseKeeper, bodyRoot, animator, follower, followerOffset),
         CALLS(MakeLimp, Recover, GetUp, ReleaseAll, DriveAll))

static const int kIdle = Animator::StringToHash("Idle");
static const int kGetUp = Animator::StringToHash("GetUp");
static const int kRecover = Animator::StringToHash("Recover");

void RagdollTestController::CollectRigs() {
  rigs_ = bodyRoot->GetComponentsInChildren<SegmentRig>();
  offsetFollowers_ = bodyRoot->GetComponentsInChildren<OffsetFollower>();
}

bool RagdollTestController::IsRigDriven() const {
  // SetRelease gives them all one value, so the first speaks for the rest. With neither rigs nor
  // followers the figure counts as driven.
  if (!rigs_.empty()) return rigs_[0]->animationBlend == 0;
  return offsetFollowers_.empty() || offsetFollowers_[0]->release == 0;
}

void RagdollTestController::SetRelease(float release) {
  for (SegmentRig& rig : Alive(rigs_)) rig.animationBlend = release;
  for (OffsetFollower& each : Alive(offsetFollowers_)) each.release = release;
}

void RagdollTestController::Update() {
  const AnimatorStateInfo state = animator->GetCurrentState();
  if (Input::GetKeyDown(KeyCode::E) || PadPresses("PageDown"))
    IsRigDriven() ? MakeLimp() : Recover();
  else if ((Input::GetKeyDown(KeyCode::Q) || PadPresses("PageUp")) && animator->enabled() &&
           state.hash == kIdle)
    GetUp();
  if (follower) Follow();
  Fade();
  // Recover starts from Idle, so for half a second the check below is held off; otherwise it could
  // take that Idle for the end of recovery and set the weights too soon.
  if (recoverDelay_ > 0) {
    recoverDelay_ -= Time::deltaTime;
  } else if (animator->enabled() && state.hash == kIdle && !animator->IsInTransition()) {
    poseKeeper->SetEnabled(false);
    standBlend->weight = 1;
  }
}

void RagdollTestController::Follow() {
  // The offset added here is the one taken off below, so the position doesn't jump when the
  // animator goes off. Only the turn about the vertical is passed on.
  if (animator->enabled())
    follower->SetPositionAndRotation(bodyRoot->Position() + followerOffset,
                                     Quaternion::Euler({0, bodyRoot->EulerAngles().y, 0}));
  else
    bodyRoot->SetPositionAndRotation(follower->Position() - followerOffset, follower->Rotation());
}

void RagdollTestController::Fade() {
  const AnimatorStateInfo state = animator->GetCurrentState();
  const float progress = Mathf::Clamp01(state.normalizedTime);
  if (state.hash == kRecover) {
    standBlend->weight = progress;
    fallenBlend->weight = 1 - progress;
  } else if (state.hash == kGetUp) {  // away in its first third, back in its last
    // At 1/6 this gives 0.5, at 1/2 it gives 0, and at 5/6 it is back at 0.5.
    standBlend->weight = Mathf::Clamp01(std::max(1 - progress * 3, progress * 3 - 2));
  }
}

void RagdollTestController::MakeLimp() {
  constexpr float kSwing = 1.5f;  // it falls on the way it was going
  const auto body = bodyRoot->GetComponent<Rigidbody>();
  const auto rig = bodyRoot->GetComponent<SegmentRig>();
  poseKeeper->SetEnabled(true);
  poseKeeper->EnableRagdoll();
  if (body && rig && !rig->boundTransforms.empty() && rig->boundTransforms[0])
    if (const auto bone = rig->boundTransforms[0]->GetComponent<Rigidbody>()) {
      // 2 metres a second become 3. Without a Rigidbody on the first bound bone it falls without
      // this push.
      bone->SetVelocity(body->Velocity() * kSwing);
      bone->SetAngularVelocity(body->AngularVelocity() * kSwing);
    }
  ReleaseAll();
  animator->SetBool("Limp", true);
  animator->SetEnabled(false);
  fallenBlend->SetEnabled(false);
  standBlend->SetEnabled(false);
}

void RagdollTestController::Recover() {
  recoverDelay_ = 0.5f;
  poseKeeper->DisableRagdoll();
  DriveAll();
  animator->SetEnabled(true);
  animator->SetBool("Limp", false);
  animator->Play("Idle");  // it may have fallen while it got up
  animator->SetTrigger("Recover");
  // These weights are what Fade sets at progress 0, so the blend starts without a jump.
  fallenBlend->SetEnabled(true);
  fallenBlend->weight = 1;
  standBlend->SetEnabled(true);
  standBlend->weight = 0;
}

void RagdollTestController::GetUp() {
  animator->SetTrigger("GetUp");
  standBlend->SetEnabled(true);
  standBlend->weight = 1;
  poseKeeper->SetEnabled(false);
}

}  // namespace halvorn

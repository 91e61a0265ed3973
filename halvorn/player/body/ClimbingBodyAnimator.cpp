#include "halvorn/player/body/ClimbingBodyAnimator.h"

#include "engine/animation/Animator.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

DESCRIBE(ClimbingBodyAnimator, FIELDS(climbBodyOffset))

void ClimbingBodyAnimator::StartUp() {
  ViewPresentationController::StartUp();
  jumpAbility_ = transform->Root()->GetComponentInChildren<JumpAbility>();
}

bool ClimbingBodyAnimator::IsAtWall() const {
  return jumpAbility_ && (jumpAbility_->Hanging() || jumpAbility_->Climbing());
}

void ClimbingBodyAnimator::PerFrame() {
  ViewPresentationController::PerFrame();
  if (IsAtWall()) PlaceWhileClimbing();
}

void ClimbingBodyAnimator::PlaceWhileClimbing() {
  transform->SetPosition(transform->Position() + climbBodyOffset);
  transform->SetRotation(
      Quaternion::LookRotation(-SpatialMath::Flatten(jumpAbility_->WallNormal())));
}

void ClimbingBodyAnimator::UpdateAnimatorParameters() {
  ViewPresentationController::UpdateAnimatorParameters();
  if (!jumpAbility_) return;
  animator_->SetBool("Climbing", jumpAbility_->Climbing());
  animator_->SetBool("Hanging", jumpAbility_->Hanging());
  animator_->SetFloat("LedgeHeight", jumpAbility_->LedgeHeight());
}

void ClimbingBodyAnimator::UpdateBodyYaw() {
  if (!IsAtWall()) ViewPresentationController::UpdateBodyYaw();
}
void ClimbingBodyAnimator::UpdateSpineLook() {
  if (!IsAtWall()) ViewPresentationController::UpdateSpineLook();
}

}  // namespace halvorn

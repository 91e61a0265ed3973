/*
 * Puts a limb's bones into their starting pose and brings its foot back when the limb is lifted.
 * Start stores the limb's own local place, which RestorePose needs, so Start has to come first.
 */
#include "halvorn/enemies/great/walker/PosedLimb.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/limbs/SegmentRig.h"
#include "halvorn/animation/walkers/SolverComponent.h"
#include "halvorn/enemies/great/walker/BreakApartArena.h"
#include "halvorn/enemies/great/walker/BreakApartEnemy.h"

namespace halvorn {

DESCRIBE(PosedLimb, FIELDS(owner, solver, solverChain, bones, poseTransforms),
         MUST_HAVE(solver, solverChain, bones))

void PosedLimb::Start() {
  savedLocalPosition_ = transform->LocalPosition();
  savedLocalRotation_ = transform->LocalRotation();
  TakePose();
}

void PosedLimb::TakePose() {
  for (std::size_t i = 0; i < std::min(bones.size(), poseTransforms.size()); ++i)
    bones[i]->SetPositionAndRotation(poseTransforms[i]->Position(), poseTransforms[i]->Rotation());
}

void PosedLimb::Hold() { solverChain->animationBlend = 0; }

void PosedLimb::RestorePose() {
  transform->SetLocalPosition(savedLocalPosition_);
  transform->SetLocalRotation(savedLocalRotation_);
  TakePose();
  solver->SnapToParentPose();
}

void PosedLimb::Step() {
  if (bones.empty()) return;
  constexpr float kPause = 1.5f;  // seconds from one snap to the next
  SteppingLeg& foot = solver->leg;
  // Above the arena's height mark the foot's target is held, and the foot is snapped back at most
  // every 1.5 s: after a snap at 10 s the next comes later than 11.5 s. Once the limb is lower,
  // the next Step lets the target go.
  foot.holdTarget = bones.back()->Position().y > owner->Arena()->limbHeightRef->Position().y;
  if (!foot.holdTarget || Time::time <= nextSnapTime_) return;
  nextSnapTime_ = Time::time + kPause;
  solver->SnapToParentPose();
}

}  // namespace halvorn

/*
 * Makes bones limp on entering an animator state and holds them again on leaving it.
 */
#include "halvorn/animation/bodies/RagdollStateBehaviour.h"

#include "engine/animation/Animator.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/bodies/PoseKeeper.h"

namespace halvorn {

DESCRIBE(RagdollStateBehaviour)

void RagdollStateBehaviour::OnEnterState(Animator& animator, const AnimatorStateInfo&, int) {
  // The call is virtual: a PoseKeeper first gives bodies to legs that have none.
  if (const auto keeper = animator.GetComponent<SimplePoseKeeper>()) keeper->EnableRagdoll();
}

void RagdollStateBehaviour::OnExitState(Animator& animator, const AnimatorStateInfo&, int) {
  // From here the pose fades over returnTime, unless holdPose keeps it.
  if (const auto keeper = animator.GetComponent<SimplePoseKeeper>()) keeper->DisableRagdoll();
}

}  // namespace halvorn

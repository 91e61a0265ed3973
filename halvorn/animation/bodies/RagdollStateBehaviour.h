#pragma once

#include "engine/animation/AnimatorController.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// The bones are limp while the animator is in this state. Needs a SimplePoseKeeper beside it.
class RagdollStateBehaviour : public AnimatorStateBehaviour {
 public:
  void OnEnterState(Animator& animator, const AnimatorStateInfo& state, int layer) override;
  void OnExitState(Animator& animator, const AnimatorStateInfo& state, int layer) override;

 private:
  TYPE(RagdollStateBehaviour, AnimatorStateBehaviour)
};

}  // namespace halvorn

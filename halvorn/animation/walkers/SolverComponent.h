#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/animation/walkers/SteppingLeg.h"

namespace halvorn {

/// The hip of a leg, below a body that walks. The limb beside it, any TargetHandle, reaches for its
/// foot.
class SolverComponent : public Behaviour {
 public:
  SteppingLeg leg;
  std::string footfall;  ///< sound when it comes down; may be none

  /// Puts the foot back below the body, wherever that is now.
  void SnapToParentPose();

 protected:
  void Update() override;

 private:
  bool wasPlanted_ = true;
  float nextFootstepTime_ = 0;  ///< not game time

  TYPE(SolverComponent, Behaviour)
};

}  // namespace halvorn

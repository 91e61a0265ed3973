#pragma once

#include "halvorn/player/body/ViewPresentationController.h"

namespace halvorn {

class JumpAbility;

/// The body that the player has: it also hangs from ledges and climbs them, facing the wall.
class ClimbingBodyAnimator : public ViewPresentationController {
 public:
  Vector3 climbBodyOffset;  ///< of the body meanwhile, in metres

 protected:
  void StartUp() override;
  void PerFrame() override;
  void UpdateAnimatorParameters() override;
  void UpdateBodyYaw() override;
  void UpdateSpineLook() override;
  virtual void PlaceWhileClimbing();

 private:
  bool IsAtWall() const;

  Ref<JumpAbility> jumpAbility_;

  TYPE(ClimbingBodyAnimator, ViewPresentationController)
};

}  // namespace halvorn

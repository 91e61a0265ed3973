#pragma once

#include "halvorn/player/body/ViewPresentationController.h"

namespace halvorn {

class JumpAbility;

/// The body that the player has: it also hangs from ledges and climbs them, facing the wall.
class ClimbingBodyAnimator : public ViewPresentationController {
 public:
  Vector3 climbBodyOffset;   ///< of the body meanwhile, in metres
  float climbYawLimit = 95;  ///< takes the place of maxBodyViewYaw while he is thrown or falls

 protected:
  void StartUp() override;
  void PerFrame() override;
  void UpdateAnimatorParameters() override;
  void UpdateBodyYaw() override;
  void UpdateSpineLook() override;
  virtual void PlaceWhileClimbing();

 private:
  bool IsAtWall() const;
  void BendSoftly(bool changes, float kept);

  // Who has lost his footing turns his feet later than his head.
  void OnStart_OutOfControl() { WidenYawLimit(); }
  void OnStop_OutOfControl() { RestoreYawLimit(); }
  void SaveYawLimit() { savedYawLimit_ = maxBodyViewYaw; }
  void WidenYawLimit();
  void RestoreYawLimit() { maxBodyViewYaw = savedYawLimit_; }

  float savedYawLimit_ = 0;
  bool wasAtWall_ = false;
  Vector3 seen_;                       ///< where the body stood, from his eye
  Vector3 behind_;                     ///< how far it is off its place
  float seenYaw_ = 0, yawBehind_ = 0;  ///< degrees; the same for how it is turned
  Quaternion seenBend_, bendBehind_ = Quaternion::Identity;  ///< and for how his back is
  Ref<JumpAbility> jumpAbility_;

  TYPE(ClimbingBodyAnimator, ViewPresentationController)
};

}  // namespace halvorn

#pragma once

#include "halvorn/player/body/FirstPersonBodyAnimator.h"

namespace engine {
class Renderer;
}

namespace halvorn {

class FirstPersonCameraRig;
class FirstPersonMotor;

/// Lets the player see his own body from inside: it stands below his eye, what would be in the way
/// only throws a shadow, and when he looks down his eye bends forward with his head.
class ViewPresentationController : public FirstPersonBodyAnimator {
 public:
  std::vector<Ref<Renderer>> headParts;  ///< never seen from inside,
  std::vector<Ref<Renderer>> armParts;   ///< nor these, unless only the head is hidden
  bool hideFirstGroupOnly = true;
  Vector3 cameraHeadOffset{0, -0.08f, -0.1f};  ///< of the head's bone from the eye
  float lookDownZoom = 15;                     ///< degrees less to see when he looks straight down
  float lookDownPush = 0.05f;                  ///< metres that the eye goes forward then

 protected:
  void StartUp() override;
  void PerFrame() override;
  bool UpdateGroundState() override;
  bool IsMoving() override;

  virtual void RefreshParts();
  virtual void PlaceBody();
  virtual void PlaceCamera();

  Ref<FirstPersonCameraRig> eye_;

 private:
  void OnStart_Dead() { RefreshParts(); }
  void OnStop_Dead() { RefreshParts(); }

  enum class Seen { Unknown, All, Body, Nothing };

  Ref<FirstPersonMotor> motor_;
  std::vector<Ref<Renderer>> parts_;
  Seen seen_ = Seen::Unknown;

  TYPE(ViewPresentationController, FirstPersonBodyAnimator)
};

}  // namespace halvorn

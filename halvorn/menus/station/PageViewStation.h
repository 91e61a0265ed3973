#pragma once

#include "engine/base/Quaternion.h"
#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class CurveTween;
class MenuPage;

/// A spot at which a page opens: the player is led there, and stays as long as he reads.
class PageViewStation : public Behaviour {
 public:
  Ref<MenuPage> page;
  Ref<Transform> standPoint, viewPoint;  ///< where he stands, and how he looks
  Vector3 cameraOffset;                  ///< of his eye, from where he stands
  float focusDuration = 1;               ///< seconds until he is there
  Ref<CurveTween> tween;                 ///< hides when he comes; may be none

  void Activate();
  /// He is on his way, or reads.
  bool IsBusy() const;

 protected:
  void Update() override;

 private:
  void HoldPlayer();
  void Detach(bool detached);

  bool holding_ = false;
  float holdTime_ = 0;  ///< real time at which that began
  Vector3 eyeBefore_;   ///< where his eye was then
  Quaternion lookBefore_;
  float openTime_ = 0;  ///< game time; 0 while nobody comes

  TYPE(PageViewStation, Behaviour)
};

}  // namespace halvorn

#pragma once

#include "engine/base/Curve.h"
#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Lets something shrink away and pop back in, each along a curve of its own. It begins shown; what
/// has begun is finished before the other follows.
class CurveTween : public Behaviour {
 public:
  Ref<GameObject> target;
  // How large it is, 0 to 1, over the time, 0 to 1.
  AnimationCurve showCurve = AnimationCurve::EaseInOut(0, 0, 1, 1);
  AnimationCurve hideCurve = AnimationCurve::EaseInOut(0, 1, 1, 0);
  float showDuration = 0, hideDuration = 0;  ///< seconds
  bool deactivateWhenHidden = false;

  void Play();  ///< shows it
  void Hide();

  const AnimationCurve& CurrentCurve() const { return shown_ ? hideCurve : showCurve; }
  float CurrentDuration() const { return shown_ ? hideDuration : showDuration; }
  Vector3 FullScale() const { return fullScale_; }
  static constexpr Vector3 HiddenScale() { return {0.001f, 0.001f, 0.001f}; }

 protected:
  void Start() override;
  void Update() override;

 private:
  void Follow();

  bool wanted_ = true;  ///< to be shown in the end
  bool shown_ = true, running_ = false;
  Vector3 fullScale_;
  float elapsed_ = 0;

  TYPE(CurveTween, Behaviour)
};

}  // namespace halvorn

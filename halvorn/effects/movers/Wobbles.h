#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Sways about how it was turned when it began. What shall carry whoever stands on it has a
/// SmoothMotion, too: then it sways in fixed steps, as he moves.
class RandomRotationWobble : public Behaviour {
 public:
  Vector3 amplitude{0, 0.1f, 0};  ///< degrees, about each axis
  Vector3 frequency{0, 4, 0};     ///< radians a second
  float randomYaw = 0;            ///< degrees that it is turned besides
  bool randomiseOnReset = false;  ///< draws that anew whenever it is enabled, 0 to 1
  bool additive = false;          ///< sways about its own axes
  bool smooth = false;            ///< only leans towards it

 protected:
  void Awake() override;
  void OnEnable() override;
  void Update() override;
  void FixedUpdate() override;

 private:
  void Sway();

  Vector3 startAngles_;
  bool inSteps_ = false;

  TYPE(RandomRotationWobble, Behaviour)
};

/// Sways about where it was when it began.
class RandomPositionWobble : public Behaviour {
 public:
  Vector3 amplitude{0, 0.1f, 0};  ///< metres
  Vector3 frequency{0, 4, 0};     ///< radians a second
  float timeOffset = 0;           ///< seconds that it is ahead of others
  float upOffset = 0;             ///< metres
  bool randomiseOnReset = false;  ///< draws its time anew whenever it is enabled, 0 to 1
  bool additive = false;          ///< sways along its own axes

 protected:
  void Awake() override;
  void OnEnable() override;
  void Update() override;

 private:
  Vector3 startPosition_;

  TYPE(RandomPositionWobble, Behaviour)
};

/// Swings parts about their up axis, open and shut.
class YawSwingTween : public Behaviour {
 public:
  std::vector<Ref<Transform>> targets;
  float duration = 1;   ///< seconds
  float angle = 90;     ///< degrees
  Vector3 eulerAngles;  ///< x and z stay

  void Open() { Swing(true); }
  void Close() { Swing(false); }

 protected:
  void Update() override;

 private:
  void Swing(bool opening);

  bool running_ = false, opening_ = false;
  float elapsed_ = 0;

  TYPE(YawSwingTween, Behaviour)
};

/// Grows for ever.
class FixedStepScaleGrowth : public Behaviour {
 public:
  float rate = 1;  ///< per second

 protected:
  void Awake() override;
  void OnEnable() override;
  void Update() override;

 private:
  Vector3 startScale_;

  TYPE(FixedStepScaleGrowth, Behaviour)
};

}  // namespace halvorn

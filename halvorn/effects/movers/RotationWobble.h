#pragma once

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Swings its object to and fro between how it was turned at the start and a fixed rotation.
class RotationWobble : public Behaviour {
 public:
  Vector3 amplitude;          ///< degrees at the far end, counted from no rotation at all
  bool randomAmount = false;  ///< each swing goes from where it is to a random part of that
  float swingTime = 1;        ///< seconds
  float pauseTime = 0;        ///< seconds after each swing
  float startDelay = 0;       ///< seconds before the first one
  bool useLocal = false;      ///< turned as seen from its parent

  void Stop();   ///< it stays as it is
  void Reset();  ///< and goes on
  void SetWeight(float weight) { weight_ = weight; }
  void FadeWeight(float target);  ///< towards another speed, 1 the usual one

  Quaternion GetRotation() const;
  void SetRotation(Quaternion rotation);

 protected:
  void Start() override;
  void Update() override;

 private:
  void ChooseNextSwing();
  Routine Fade(float target);

  Quaternion rest_, from_, to_;
  float timer_ = 0;  ///< weighted seconds in this swing or pause
  float delayLeft_ = 0;
  bool pausing_ = false;
  bool towardsFar_ = true;
  float weight_ = 1;
  int fades_ = 0;

  TYPE(RotationWobble, Behaviour)
};

}  // namespace halvorn

#pragma once

#include "halvorn/Engine.h"

namespace engine {
class Camera;
}

namespace halvorn {

/// How wide the player's eye sees, in degrees across a picture of 16 to 9. It changes in fixed
/// steps, and what is seen lies between the last two.
class EyeLens {
 public:
  void Set(float degrees);          ///< at once
  void Widen(float degrees);        ///< at once, and goes on as it did
  void BeginChange(float seconds);  ///< that it takes from here to its goal
  void Step(float goal);            ///< which may move
  void Hold() { last_ = now_; }     ///< in place of a step: it stays as it is
  void Show(Camera& camera) const;

 private:
  float start_ = 0;                  ///< where it began to change
  float duration_ = 0, endsAt_ = 0;  ///< seconds of that, and game time
  float now_ = 0, last_ = 0;         ///< after the last two steps
};

}  // namespace halvorn

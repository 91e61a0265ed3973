#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Slides its part up and down between two heights, once or for ever. It does so in fixed steps, as
/// whoever stands on it, so what is seen of it needs a SmoothMotion.
class LocalSlideMover : public Behaviour {
 public:
  float heightA = 0, heightB = 0;  ///< metres, local
  float moveDuration = 0;          ///< seconds, as those below
  float delayAtA = 0, delayAtB = 0;
  bool atB = false;             ///< it rests at B
  bool playerFeedback = false;  ///< the player's view shakes each time that it sets off
  float feedbackAmount = 0.4f;

  void BeginMove();   ///< from wherever it is to A
  void Reverse();     ///< to the other end
  void BeginCycle();  ///< there, back again, and so on
  bool IsRunning() const { return running_; }

 protected:
  void FixedUpdate() override;

 private:
  void Slide(float from, float to);
  void SlideOn(float from, float to);
  void TriggerPlayerFeedback() const;

  bool running_ = false, cycle_ = false, waiting_ = false;
  float elapsed_ = 0;
  float from_ = 0, to_ = 0;

  TYPE(LocalSlideMover, Behaviour)
};

}  // namespace halvorn

#pragma once

#include "engine/base/Delegate.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

/// Grows, waits, says so, shrinks and is gone: something announces itself and appears.
class ScalePulseSequence : public Behaviour {
 public:
  float peakScale = 1, restScale = 1;
  bool difficultyScaled = false;  ///< larger and slower to settle, the calmer the game

  // Seconds.
  float startDelay = 0;
  float growTime = 0.4f;  ///< to its peak
  float holdTime = 0;
  float settleTime = 0.2f;  ///< from there to its rest
  float waitTime = 0;
  float shrinkTime = 0.3f;
  float finalWait = 0;  ///< until it is destroyed

  Delegate<void()> onSettled;  ///< before it shrinks
  bool isHeld = false;         ///< it waits longer, for as long as this is set

  float TotalCycleTime() const {
    return startDelay + growTime + holdTime + settleTime + waitTime + shrinkTime;
  }

 protected:
  void Start() override;

 private:
  Routine Run();
  Routine ScaleTo(float from, float to, float seconds, TweenUtility::EasingFunction ease);

  TYPE(ScalePulseSequence, Behaviour)
};

}  // namespace halvorn

#pragma once

#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

/// The last moment of a cleared level, slowed down; then the way back to the board. All times are
/// seconds of real time.
class SlowMotionSequence : public SingletonBehaviour<SlowMotionSequence> {
 public:
  float delay = 0.1f;
  float rampIn = 0.3f;
  float hold = 1.4f;
  float rampOut = 0.6f;
  float endHold = 0.5f;
  float knockdownTime = 0.5f;  ///< when all machines that are left fall
  float slowScale = 0.2f;      ///< of time, while it holds
  int easing = Easing::InOutQuad;
  float normalScale = 1;

  void Restart();
  bool IsRunning() const { return running_; }

 protected:
  void Update() override;

 private:
  float ScaleAt(float time) const;
  void KnockDown();
  void Finish();

  float elapsed_ = 0;
  float firstScale_ = 1;  ///< of time, as it begins
  bool running_ = false;
  bool knockdownDone_ = false;

  TYPE(SlowMotionSequence, SingletonBehaviour<SlowMotionSequence>)
};

}  // namespace halvorn

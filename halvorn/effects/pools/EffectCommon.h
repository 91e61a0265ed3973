#pragma once

#include <vector>

#include "engine/base/Delegate.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// The beat of effects: calls back every so many seconds, at most once in a frame, until it has
/// done so often enough or is cancelled. A timer ends with its receiver.
///
/// For play there is TimerScheduler, which makes up for long frames.
class EffectCommon : public SingletonBehaviour<EffectCommon> {
 public:
  static constexpr int kNone = -1;  ///< for those who keep the number of a timer, and have none

  /// Its number: 1, 2, 3 ... An interval of 0 calls in each frame, a count of 0 without end.
  int Schedule(float interval, int repeatCount, const Delegate<void()>& callback);
  /// From the next frame on it is silent.
  void Cancel(int id);

  /// The same with the one of the scene. Where there is none, it tells so.
  static int Begin(float interval, int repeatCount, const Delegate<void()>& callback);
  /// Cancels what the number stands for and forgets it; harmless when there is nothing.
  static void Drop(int& id);

 protected:
  void Update() override;

 private:
  struct EffectTimer {
    int id;
    float interval;
    int repeatCount;
    Delegate<void()> callback;
    int firedCount = 0;
    float elapsed = 0;
    bool active = true;

    void Tick();
  };

  std::vector<EffectTimer> timers_;  ///< in order of scheduling
  std::vector<int> cancelledIds_;
  int lastId_ = 0;

  TYPE(EffectCommon, SingletonBehaviour<EffectCommon>)
};

}  // namespace halvorn

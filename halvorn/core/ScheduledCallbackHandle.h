#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "halvorn/Engine.h"

namespace halvorn {

struct TimerEvent;

/// The owner's hold on a timed callback: ask about it, hurry it, pause it, cancel it. Scheduling
/// with the same handle again cancels what was pending, so it stands for at most one callback.
/// Without one, everything does nothing and answers 0.
class ScheduledCallbackHandle {
 public:
  /// From the scheduling until the last call is made or the callback is cancelled.
  bool IsValid() const { return Find(); }
  void Cancel();
  /// Makes it due now.
  void StampNow();

  bool IsPaused() const;
  void SetPaused(bool paused);
  /// Transient ones, the normal case, end with TimerScheduler::CancelTransient.
  bool IsTransient() const;
  void SetTransient(bool transient);

  // Seconds of game time.
  float TimeLeft() const;       ///< to the next call
  float TotalTimeLeft() const;  ///< to the last call
  float FinalCallTime() const;
  float DueTime() const;
  float StartTime() const;
  float ScheduledDueTime() const { return IsValid() ? scheduledDueTime_ : 0; }  ///< the first call
  float Delay() const;          ///< before the first call, to the millisecond
  float TotalDuration() const;  ///< the delay and, if it repeats, an interval for each call
  float Interval() const;
  float Elapsed() const;  ///< waited so far, without pauses

  int IterationsLeft() const;  ///< 0 also when it repeats without end
  std::string Describe() const;
  std::string CallbackName() const;

 private:
  friend class TimerScheduler;
  TimerEvent* Find() const;  ///< null once the callback is over
  template <class T>
  T Get(T TimerEvent::*field, T otherwise = {}) const;

  std::shared_ptr<TimerEvent> event_;
  std::uint32_t id_ = 0;  ///< what the event was when it was scheduled for this handle
  int scheduledIterations_ = 1;
  float scheduledDueTime_ = 0;
};

}  // namespace halvorn

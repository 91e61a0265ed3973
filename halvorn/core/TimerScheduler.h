#pragma once

#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/base/Delegate.h"
#include "engine/base/Static.h"
#include "engine/base/Text.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/core/ScheduledCallbackHandle.h"

namespace halvorn {

/// A value that a timed callback will be given.
struct TimerArgument {
  virtual ~TimerArgument() = default;
  virtual void Call(const AnyDelegate& callback) const = 0;
  virtual std::string Describe() const = 0;
};

/// A callback that waits for its time.
struct TimerEvent {
  std::uint32_t id = 0;  ///< new with each use; 0 once it is over or cancelled
  AnyDelegate callback;
  std::unique_ptr<TimerArgument> argument;
  int iterationsLeft = 1;  ///< calls still to make; 0 repeats without end
  float interval = 0;      ///< seconds between calls
  float dueTime = 0;
  float startTime = 0;
  float elapsed = 0;
  float seenTime = 0;  ///< when it was last visited
  bool paused = false;
  bool transient = true;

  /// Lets the time since its last visit pass for it.
  void Advance();
  /// Calls it, if it is due.
  void Visit();
  std::string Describe() const;  ///< "Explode(12)"
};

struct TimerSchedulerCounts {
  int total, pooled, pending;
};

/// Calls back after a while, once or repeatedly, in seconds of game time:
///
///   TimerScheduler::Schedule(2, Bind<&Bomb::Explode>(this), &fuse_);
///
/// The callback ends with its receiver. But one that goes back to a pool lives on, and the fuse of
/// the last shot would fire for the next: pooled components cancel theirs in OnDespawned. (Routines
/// do end with a despawn.) One frame visits at most 500 timers, from the newest to the
/// oldest; a flood of them spreads over several frames.
class TimerScheduler : public Behaviour {
 public:
  static void Schedule(float delay, const Delegate<void()>& callback,
                       ScheduledCallbackHandle* handle = nullptr) {
    ScheduleCore(delay, callback, nullptr, 1, delay, handle);
  }
  /// First after `delay`, then at each interval; without end for 0 iterations.
  static void ScheduleRepeating(float delay, const Delegate<void()>& callback, int iterations,
                                float interval, ScheduledCallbackHandle* handle = nullptr) {
    ScheduleCore(delay, callback, nullptr, iterations, interval, handle);
  }
  static void ScheduleRepeating(float delay, const Delegate<void()>& callback, int iterations,
                                ScheduledCallbackHandle* handle = nullptr) {
    ScheduleCore(delay, callback, nullptr, iterations, delay, handle);
  }

  template <class T>
  static void ScheduleWithArgument(float delay, std::type_identity_t<Delegate<void(T)>> callback,
                                   T argument, ScheduledCallbackHandle* handle = nullptr) {
    ScheduleWithArgument(delay, callback, std::move(argument), 1, delay, handle);
  }
  template <class T>
  static void ScheduleWithArgument(float delay, std::type_identity_t<Delegate<void(T)>> callback,
                                   T argument, int iterations, float interval,
                                   ScheduledCallbackHandle* handle = nullptr) {
    struct Argument final : TimerArgument {
      explicit Argument(T value) : value(std::move(value)) {}
      void Call(const AnyDelegate& callback) const override { callback.As<void(T)>()(value); }
      std::string Describe() const override {
        if constexpr (std::is_arithmetic_v<T> || std::is_convertible_v<T, std::string_view>)
          return Text(value);
        else
          return TypeName(typeid(T));
      }
      T value;
    };
    ScheduleCore(delay, callback, std::make_unique<Argument>(std::move(argument)), iterations,
                 interval, handle);
  }

  /// Lets the handle measure time; nothing is ever called.
  static void StartStopwatch(ScheduledCallbackHandle& handle);

  static void Cancel(ScheduledCallbackHandle& handle) { handle.Cancel(); }
  static void CancelAll();
  static void CancelByName(std::string_view callbackName);
  static void CancelTransient();
  /// Forgets all at once, those kept for reuse too.
  static void Clear();

  static TimerSchedulerCounts Counts();
  static std::uint32_t IdAt(int index);
  static std::string DescribeAt(int index);

 protected:
  void Awake() override;
  void Update() override;

 private:
  using Events = std::vector<std::shared_ptr<TimerEvent>>;

  static void ScheduleCore(float delay, const AnyDelegate& callback,
                           std::unique_ptr<TimerArgument> argument, int iterations, float interval,
                           ScheduledCallbackHandle* handle);

  static inline Static<Ref<GameObject>> schedulerObject_;
  static inline Static<Events> pending_;  ///< in order of scheduling
  static inline Static<Events> pool_;
  static inline Static<std::uint32_t> lastId_;
  static inline Static<int> cursor_{-1};  ///< the next one to visit; the newest when below 0

  TYPE(TimerScheduler, Behaviour)
};

}  // namespace halvorn

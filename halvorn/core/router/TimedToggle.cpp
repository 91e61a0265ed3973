/*
 * Runs a state that is on or off, with conditions and waiting times for both changes. The Try
 * methods check these, while ActivateFor, Deactivate and the timer pass them by. All of them end
 * in SetActive, which alone changes the state, calls the handlers and sets the usual times.
 */
#include "halvorn/core/router/TimedToggle.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "halvorn/core/TimerScheduler.h"

namespace halvorn {

constexpr float kShortest = 0.001f;

bool TimedToggle::TryActivate(bool apply) {
  if (active_) return false;
  if (nextActivationTime_ > Time::time) {
    // TryActivateWith stores its value before it asks, so a refusal has to drop it, or GetPayload
    // would give the value of a start that never was.
    payload_.reset();
    return false;
  }
  if (!canActivate.AllAgree()) {
    payload_.reset();
    if (apply) onActivationRefused();
    return false;
  }
  if (apply) SetActive(true);
  return true;
}

bool TimedToggle::TryDeactivate(bool apply) {
  if (!active_ || earliestDeactivationTime_ > Time::time) return false;
  if (!canDeactivate.AllAgree()) {
    if (apply) onDeactivationRefused();
    return false;
  }
  if (apply) SetActive(false);
  return true;
}

void TimedToggle::ActivateFor(float seconds) {
  SetActive(true);
  // Has to follow SetActive, which sets this time from the usual shortest duration. If it was on
  // already, only the time moves.
  if (seconds > 0) earliestDeactivationTime_ = Time::time + seconds;
}

void TimedToggle::Deactivate(float cooldownOverride) {
  SetActive(false);
  if (cooldownOverride > 0) BlockActivationFor(cooldownOverride);
}

void TimedToggle::BlockActivationFor(float seconds) { nextActivationTime_ = Time::time + seconds; }

void TimedToggle::SetActive(bool active) {
  if (active_ == active) return;
  // Changed before the handlers run, so that they see the new state and may switch it back.
  active_ = active;
  if (active) {
    onActivated();
    if (!active_) return;  // a handler has switched it off again
    earliestDeactivationTime_ = Time::time + minActiveDuration_;
    if (maxActiveDuration_ > 0)
      TimerScheduler::Schedule(maxActiveDuration_, Bind<&TimedToggle::AutoDeactivate>(this),
                               &autoDeactivate_);
  } else {
    // A timer left running would cut the next activation short.
    autoDeactivate_.Cancel();
    onDeactivated();
    // A handler has started it again: its new payload must stay, and no cool-down may begin.
    if (active_) return;
    payload_.reset();
    nextActivationTime_ = Time::time + cooldown_;
  }
}

void TimedToggle::SetMinActiveDuration(float seconds) {
  minActiveDuration_ = std::max(seconds, kShortest);
  // The value being set gives way: with a longest time of 2, a shortest of 3 becomes 2.
  if (maxActiveDuration_ == -1 || maxActiveDuration_ >= minActiveDuration_) return;
  minActiveDuration_ = maxActiveDuration_;
  Log::Warning(Text(name, " can't last longer than its longest time, ", maxActiveDuration_, " s"));
}

void TimedToggle::SetMaxActiveDuration(float seconds) {
  maxActiveDuration_ = seconds == -1 ? -1 : std::max(seconds, kShortest);
  if (maxActiveDuration_ == -1 || minActiveDuration_ <= maxActiveDuration_) return;
  maxActiveDuration_ = minActiveDuration_;
  Log::Warning(
      Text(name, " can't last shorter than its shortest time, ", minActiveDuration_, " s"));
}

}  // namespace halvorn

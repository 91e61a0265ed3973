/*
 * Asks about and steers a timer through an event that it shares with TimerScheduler, which uses
 * its events again for later timers. The methods reach the event through Find, which compares ids
 * and brings the event's times up to date, so even a question writes to it. Once the timer is
 * over, the setters change nothing.
 */
#include "halvorn/core/ScheduledCallbackHandle.h"

#include <cmath>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "halvorn/core/TimerScheduler.h"

namespace halvorn {

TimerEvent* ScheduledCallbackHandle::Find() const {
  // A handle that keeps id 7 finds nothing once its event has id 0, or serves a later timer as 8.
  if (!event_ || id_ == 0 || event_->id != id_) return nullptr;
  event_->Advance();  // so that its times are those of now
  return event_.get();
}

void ScheduledCallbackHandle::Cancel() {
  // The event stays in the scheduler's list until Update comes past and moves it to the pool.
  if (TimerEvent* it = Find()) it->id = 0;
}
void ScheduledCallbackHandle::StampNow() {
  if (TimerEvent* it = Find()) it->dueTime = Time::time;
}

void ScheduledCallbackHandle::SetPaused(bool paused) {
  // Find has already counted the time up to now under the old state, so the new one holds only
  // from here on.
  if (TimerEvent* it = Find()) it->paused = paused;
}
void ScheduledCallbackHandle::SetTransient(bool transient) {
  if (TimerEvent* it = Find())
    it->transient = transient;
  else
    Log::Warning("A timer that is over can't be made transient or lasting");
}

template <class T>
T ScheduledCallbackHandle::Get(T TimerEvent::*field, T otherwise) const {
  const TimerEvent* it = Find();
  return it ? it->*field : otherwise;
}

bool ScheduledCallbackHandle::IsPaused() const { return Get(&TimerEvent::paused, false); }
bool ScheduledCallbackHandle::IsTransient() const { return Get(&TimerEvent::transient, true); }
float ScheduledCallbackHandle::DueTime() const { return Get(&TimerEvent::dueTime); }
float ScheduledCallbackHandle::StartTime() const { return Get(&TimerEvent::startTime); }
float ScheduledCallbackHandle::Interval() const { return Get(&TimerEvent::interval); }
float ScheduledCallbackHandle::Elapsed() const { return Get(&TimerEvent::elapsed); }
int ScheduledCallbackHandle::IterationsLeft() const { return Get(&TimerEvent::iterationsLeft); }

float ScheduledCallbackHandle::TimeLeft() const { return IsValid() ? DueTime() - Time::time : 0; }
float ScheduledCallbackHandle::TotalTimeLeft() const {
  return IsValid() ? FinalCallTime() - Time::time : 0;
}
float ScheduledCallbackHandle::FinalCallTime() const {
  // Due at 10 with 3 calls left, 2 seconds apart, the last comes at 10 + 2 * 2 = 14.
  return IsValid() ? DueTime() + (IterationsLeft() - 1) * Interval() : 0;
}
float ScheduledCallbackHandle::Delay() const {
  // Takes the due time noted at scheduling, which neither pauses nor StampNow move. Rounding takes
  // the float error out of the difference.
  return std::nearbyint((scheduledDueTime_ - StartTime()) * 1000) / 1000;
}
float ScheduledCallbackHandle::TotalDuration() const {
  if (!IsValid()) return 0;
  return Delay() + (scheduledIterations_ > 1 ? scheduledIterations_ * Interval() : 0);
}

std::string ScheduledCallbackHandle::Describe() const {
  const TimerEvent* it = Find();
  return it ? it->Describe() : "";
}
std::string ScheduledCallbackHandle::CallbackName() const {
  const TimerEvent* it = Find();
  return it ? std::string(it->callback.Name()) : "";
}

}  // namespace halvorn

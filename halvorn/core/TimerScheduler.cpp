/*
 * Keeps waiting timers in one list and visits them from the end, at most kMaxPerFrame in a frame.
 * ScheduleCore takes an event from the pool or makes one, gives it a new id and appends it.
 * Cancelling only sets the id to 0; Update later takes such events out of the list and puts them
 * into the pool. That id is all that tells a handle whether the event is still its own.
 */
#include "halvorn/core/TimerScheduler.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(TimerScheduler)

constexpr int kMaxPerFrame = 500;
// 10 * 365 * 86400 seconds.
constexpr float kTenYears = 315360000;
static void DoNothing() {}

// ---- One timer ---------------------------------------------------------------------------------

void TimerEvent::Advance() {
  // Paused time moves the due time, other time counts as waited: due at 10 and paused from 4 to 7,
  // a timer comes due at 13.
  const float passed = Time::time - std::exchange(seenTime, Time::time);
  (paused ? dueTime : elapsed) += passed;
}

void TimerEvent::Visit() {
  Advance();
  if (id == 0 || paused || Time::time < dueTime) return;
  if (!callback.IsAlive()) {
    id = 0;
    return;
  }
  // A callback that throws is logged and still counts as a call, so a repeating timer goes on and
  // the other timers get their turn.
  try {
    if (argument)
      argument->Call(callback);
    else
      callback.As<void()>()();
  } catch (...) {
    Log::Exception(Text("The timed callback ", Describe()));
  }
  // Three calls count 3, 2, 1, 0 and end; a timer that starts with 0 never gets in here and
  // repeats until it is cancelled or its receiver is gone.
  if (iterationsLeft > 0 && --iterationsLeft == 0) id = 0;
  // Counts from this visit, not from the old due time: with an interval of 1, a call due at 5 but
  // made at 5.02 is followed by one at 6.02. Missed calls aren't made up for.
  dueTime = Time::time + interval;
}

std::string TimerEvent::Describe() const {
  if (!callback) return "nothing";
  return Text(callback.Name(), "(", argument ? argument->Describe() : "", ")");
}

// ---- Scheduling --------------------------------------------------------------------------------

void TimerScheduler::ScheduleCore(float delay, const AnyDelegate& callback,
                                  std::unique_ptr<TimerArgument> argument, int iterations,
                                  float interval, ScheduledCallbackHandle* handle) {
  if (!callback) return Log::Error("There is nothing to call after a while");
  if (!*schedulerObject_) {
    // Set before the component is added, because Awake destroys a scheduler whose object isn't
    // this one.
    schedulerObject_ = GameObject::Create("TimerScheduler");
    schedulerObject_->Get()->AddComponent<TimerScheduler>();
    DontDestroyOnLoad(*schedulerObject_);
  }

  std::shared_ptr<TimerEvent> event;
  if (pool_->empty()) {
    event = std::make_shared<TimerEvent>();
  } else {
    event = std::move(pool_->back());
    pool_->pop_back();
  }
  *event = {.id = ++*lastId_,
            .callback = callback,
            .argument = std::move(argument),
            .iterationsLeft = std::max(iterations, 0),
            .interval = std::max(interval, 0.f),
            .dueTime = Time::time + std::max(delay, 0.f),
            .startTime = Time::time,
            .seenTime = Time::time};
  pending_->push_back(event);

  if (!handle) return;
  // Must come before the handle gets its new id. The pool may have given out the very event that
  // the handle still holds; with the new id it would cancel the timer just scheduled.
  handle->Cancel();
  handle->id_ = event->id;
  handle->scheduledIterations_ = event->iterationsLeft;
  handle->scheduledDueTime_ = event->dueTime;
  handle->event_ = std::move(event);
}

void TimerScheduler::StartStopwatch(ScheduledCallbackHandle& handle) {
  // ScheduleCore refuses an empty callback, hence one that does nothing. The handle's Elapsed is
  // the reading.
  Schedule(kTenYears, Bind<&DoNothing>(), &handle);
}

void TimerScheduler::CancelAll() {
  for (const auto& event : *pending_) event->id = 0;
}
void TimerScheduler::CancelByName(std::string_view callbackName) {
  for (const auto& event : *pending_)
    if (event->callback.Name() == callbackName) event->id = 0;
}
void TimerScheduler::CancelTransient() {
  for (const auto& event : *pending_)
    if (event->transient) event->id = 0;
}
void TimerScheduler::Clear() {
  // Handles share the events and may outlive both lists; the id 0 tells them that their timer is
  // over.
  CancelAll();
  pending_->clear();
  pool_->clear();
}

TimerSchedulerCounts TimerScheduler::Counts() {
  const int pooled = static_cast<int>(pool_->size()), pending = static_cast<int>(pending_->size());
  return {pooled + pending, pooled, pending};
}
std::uint32_t TimerScheduler::IdAt(int index) {
  return index >= 0 && index < Counts().pending ? (*pending_)[index]->id : 0;
}
std::string TimerScheduler::DescribeAt(int index) {
  return index >= 0 && index < Counts().pending ? (*pending_)[index]->Describe() : "no such timer";
}

// ---- Every frame -------------------------------------------------------------------------------

void TimerScheduler::Awake() {
  if (gameObject != schedulerObject_->Get()) Destroy(this);  // placed by hand; ours is enough
}

void TimerScheduler::Update() {
  Events& pending = *pending_;
  const int newest = static_cast<int>(pending.size()) - 1;
  // With 1200 timers the frames visit 1199 to 700, 699 to 200 and 199 to 0, then the cursor is -1
  // and the newest is next. The list may have shrunk since the last frame, hence the minimum.
  const int first = *cursor_ < 0 ? newest : std::min(*cursor_, newest);
  const int last = std::max(first - kMaxPerFrame + 1, 0);
  for (int i = first; i >= last && i < Counts().pending; --i) {
    const std::shared_ptr<TimerEvent> event = pending[i];  // a callback may clear the list
    event->Visit();
  }
  // Lies below the stretch that is cleaned up next, so erasing there doesn't shift it.
  cursor_ = last - 1;

  // Those that are over serve again.
  int kept = last;
  // Callbacks may have cleared the list or added to it. What they added lies behind this stretch
  // and waits for a later frame.
  const int end = std::min(first + 1, Counts().pending);
  // Living events move forward in their order, those that are over gather behind: A, over, C
  // becomes A, C, over, with 2 kept.
  for (int i = last; i < end; ++i)
    if (pending[i]->id != 0) pending[i].swap(pending[kept++]);
  for (int i = kept; i < end; ++i) pool_->push_back(std::move(pending[i]));
  if (kept < end) pending.erase(pending.begin() + kept, pending.begin() + end);
}

}  // namespace halvorn

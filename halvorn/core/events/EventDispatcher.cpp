/*
 * Runs work later, on the main thread, from three separate queues. Actions and errands may come
 * from any thread and are guarded by the lock; deferred listeners and delayed responses have no
 * lock. Update runs the responses that are due, then the queued actions, then the listeners that
 * LateUpdate handed over. A failure is logged and the rest still runs.
 */
#include "halvorn/core/events/EventDispatcher.h"

#include <algorithm>
#include <mutex>
#include <thread>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Frame.h"
#include "halvorn/core/events/EventResponse.h"

namespace halvorn {

DESCRIBE(EventDispatcher)

namespace {

const std::thread::id mainThread = std::this_thread::get_id();  // the one that loads the game

// Holds either a callback or an errand; the errand is owned and goes with the entry.
struct QueuedAction {
  Delegate<void()> callback;
  std::unique_ptr<GameEvent::Errand> errand;
};
std::mutex lock;
std::vector<QueuedAction> queuedActions;

}  // namespace

// Other threads can't make the dispatcher that is to run what they have queued.
AT_START(Frame::On(Frame::kInput, [] {
  std::lock_guard guard(lock);
  if (!queuedActions.empty()) EventDispatcher::Instance();
}));

bool EventDispatcher::IsMainThread() { return std::this_thread::get_id() == mainThread; }

void EventDispatcher::QueueAction(const Delegate<void()>& callback) {
  if (IsShuttingDown()) return;
  std::lock_guard guard(lock);
  // The same callback queued twice before the next run is called once. Errands are not compared,
  // so each one runs.
  if (std::none_of(queuedActions.begin(), queuedActions.end(),
                   [&](const QueuedAction& it) { return it.callback == callback; }))
    queuedActions.push_back({callback, nullptr});
}

void EventDispatcher::QueueErrand(std::unique_ptr<GameEvent::Errand> errand) {
  if (IsShuttingDown()) return;
  std::lock_guard guard(lock);
  queuedActions.push_back({{}, std::move(errand)});
}

void EventDispatcher::QueueDeferred(GameEvent& channel, const EventListener& listener) {
  auto waits = [&](const std::vector<DeferredCall>& calls) {
    return std::any_of(calls.begin(), calls.end(), [&](const DeferredCall& it) {
      return it.channel == Ref(&channel) && it.listener.callback == listener.callback;
    });
  };
  // However often a channel is raised before the listener's turn, it is called once. Both lists
  // count, since a call may already have been handed over.
  if (!waits(incomingDeferred_) && !waits(currentDeferred_))
    incomingDeferred_.push_back({&channel, listener});
}

void EventDispatcher::QueueResponse(DelayedEventResponse& response, float delay) {
  delayedResponses_.push_back({&response, Time::time + delay});
}

void EventDispatcher::Update() {
  RunDelayedResponses();
  RunQueuedActions();
  RunDeferredListeners();
}

void EventDispatcher::RunDelayedResponses() {
  // Goes backwards, so that erasing an entry doesn't shift those still to be looked at.
  for (std::size_t i = delayedResponses_.size(); i-- > 0;) {
    if (i >= delayedResponses_.size()) continue;  // a response has cleared the list
    const auto [response, dueTime] = delayedResponses_[i];
    // The time must be past the due time, not equal to it: queued at 5 with a delay of 0, a
    // response waits until the time is more than 5.
    if (response && !(Time::time > dueTime)) continue;
    // Erased before the call, because a response may queue itself again or change the list while
    // it runs.
    delayedResponses_.erase(delayedResponses_.begin() + i);
    if (!response) continue;
    Log::Guard("A delayed response failed", nullptr,
               [&response = response] { response->Trigger(false); });
  }
}

void EventDispatcher::RunQueuedActions() {
  std::vector<QueuedAction> actions;
  {
    std::lock_guard guard(lock);
    // The actions run without the lock. One that queues another would otherwise wait for a mutex
    // its own thread holds; what it adds runs in the next Update.
    actions.swap(queuedActions);
  }
  for (const QueuedAction& action : actions) {
    try {
      if (action.errand)
        action.errand->Run();
      else if (action.callback.IsAlive())
        action.callback();
    } catch (...) {
      Log::Exception("An action queued for the main thread failed");
    }
  }
}

void EventDispatcher::RunDeferredListeners() {
  // Taken out first: whoever has had his turn waits again when the channel is raised once more.
  const std::vector<DeferredCall> calls = std::exchange(currentDeferred_, {});
  for (const DeferredCall& call : calls) {
    const auto callback = call.listener.callback.As<void()>();
    // Since the channel was raised it may have been destroyed, or the listener switched off or
    // removed.
    if (!call.channel || !call.listener.IsActive() || !call.channel->HasListener(callback, true))
      continue;
    Log::Guard("A deferred listener failed", nullptr, callback);
  }
}

void EventDispatcher::LateUpdate() {
  // Raised in frame 10 before this point, a listener is called in the Update of frame 11; raised
  // after it, in that of frame 12.
  currentDeferred_.insert(currentDeferred_.end(), incomingDeferred_.begin(),
                          incomingDeferred_.end());
  incomingDeferred_.clear();
}

void EventDispatcher::OnDestroy() {
  PersistentSingletonBehaviour::OnDestroy();
  std::lock_guard guard(lock);
  // What still waits is dropped without being run.
  queuedActions.clear();
}

}  // namespace halvorn

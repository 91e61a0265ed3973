#pragma once

#include <vector>

#include "halvorn/core/PersistentSingletonBehaviour.h"

namespace halvorn {

class DelayedEventResponse;

/// Does, once a frame and on the main thread, what a channel could not do when it was raised:
/// raises from other threads, deferred listeners, delayed responses.
class EventDispatcher : public PersistentSingletonBehaviour<EventDispatcher> {
 public:
  /// May be asked from any thread.
  static bool IsMainThread();

  /// Calls it in the next frame, unless it is waiting already. May be called from any thread.
  static void QueueAction(const Delegate<void()>& callback);
  static void QueueErrand(std::unique_ptr<GameEvent::Errand> errand);

  void QueueDeferred(GameEvent& channel, const EventListener& listener);
  void QueueResponse(DelayedEventResponse& response, float delay);
  void ClearDelayedResponses() { delayedResponses_.clear(); }

 protected:
  void Update() override;
  void LateUpdate() override;
  void OnDestroy() override;

 private:
  struct DeferredCall {
    Ref<GameEvent> channel;
    EventListener listener;
  };
  struct DelayedResponseEntry {
    Ref<DelayedEventResponse> response;
    float dueTime;
  };

  void RunDelayedResponses();
  static void RunQueuedActions();
  void RunDeferredListeners();

  std::vector<DeferredCall> incomingDeferred_;  ///< of this frame
  std::vector<DeferredCall> currentDeferred_;   ///< to be called in the next
  std::vector<DelayedResponseEntry> delayedResponses_;

  TYPE(EventDispatcher, PersistentSingletonBehaviour<EventDispatcher>)
};

}  // namespace halvorn

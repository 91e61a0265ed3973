#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Delegate.h"
#include "engine/base/Log.h"
#include "engine/scene/Component.h"
#include "halvorn/Engine.h"

namespace halvorn {

class DelayedEventResponse;
class GameEvent;

/// How a listener takes part: `LevelReady.AddListener(Bind<&Door::Open>(this), {.priority = 1})`
struct ListenerOptions {
  bool alwaysActive = false;  ///< is also called while its object is inactive
  bool first = false;         ///< runs before all others, whatever their priority
  int priority = 0;           ///< lower ones run earlier; below 0 even before the responses
};

/// One callback on a channel.
class EventListener {
 public:
  EventListener(const AnyDelegate& callback, bool deferred, ListenerOptions options);

  AnyDelegate callback;
  int priority;
  bool deferred;  ///< takes no arguments and is called in the next frame

  /// Whether it can be called: its receiver lives and, if it is a component, is active.
  bool IsActive() const { return callback.IsAlive() && (!object_ || object_->activeInHierarchy()); }

 private:
  const GameObject* object_ = nullptr;  // must be active; lives as long as the receiver does
};

/// A channel that tells its listeners that something has happened, in order of priority. It may be
/// raised from any thread; the listeners always run on the main one.
///
/// Listeners may come and go during a raise: new ones join when it has ended, removed ones are not
/// called any more, and all others hear it. One ends with its receiver. A component must be active
/// to hear: whoever switches its own object off and waits here to come back is `alwaysActive`.
class GameEvent : public Tracked {
 public:
  GameEvent() = default;
  /// Copies take over the responses, which are data, and none of the listeners.
  GameEvent(const GameEvent& other) : Tracked(), responses(other.responses) {}
  GameEvent& operator=(const GameEvent& other);

  /// What data has the channel do by itself, before the listeners with a priority of 0 and more.
  std::vector<Ref<DelayedEventResponse>> responses;

  /// Does nothing if it listens already.
  void AddListener(const Delegate<void()>& callback, ListenerOptions options = {}) {
    Add(callback, false, options);
  }
  /// The same for one that is called in the next frame, once, however often the channel is raised.
  void AddDeferredListener(const Delegate<void()>& callback, ListenerOptions options = {}) {
    Add(callback, true, options);
  }
  void RemoveListener(const Delegate<void()>& callback) { Remove(callback); }
  bool HasListener(const Delegate<void()>& callback, bool deferred = false) const {
    return Has(callback, deferred);
  }
  void RemoveAllListeners();
  int ListenerCount() const;

  void Raise();

  /// Its first listener in plain words, for the log.
  const std::string& DisplayName();
  /// "OnLevelReady" as "Level Ready".
  static std::string NicifyName(std::string_view name);

  /// Work handed to the main thread.
  struct Errand {
    virtual ~Errand() = default;
    virtual void Run() = 0;
  };

  /// Writes every raise of every channel to the log.
  static inline bool logRaises = false;

 protected:
  void Add(const AnyDelegate& callback, bool deferred, ListenerOptions options);
  void Remove(const AnyDelegate& callback);
  bool Has(const AnyDelegate& callback, bool deferred) const;

  static bool IsMainThread();
  static void RunOnMainThread(std::unique_ptr<Errand> errand);

  /// Every raise runs between these two; when the first gives false, nothing may run.
  bool BeginRaise();
  void EndRaise();

  /// Calls a listener without arguments: now, or in the next frame.
  void Invoke(const EventListener& listener) {
    const auto callback = listener.callback.As<void()>();
    if (!callback) return;
    if (listener.deferred) return Defer(listener);
    callback();
  }

  /// Hands each active listener to `call`, which must not use it after calling it. With `respond`
  /// the responses run too, at their place.
  template <class Call>
  void ForEachListener(bool respond, Call call) {
    const std::size_t never = listeners_.max_size();
    const std::size_t responsesAt = respond && !responses.empty() ? PlaceOfResponses() : never;
    for (std::size_t i = 0;; ++i) {
      if (i == responsesAt) Respond();
      if (i >= joined_) return;
      const EventListener& listener = listeners_[i];
      if (!listener.IsActive()) {
        untidy_ |= !listener.callback.IsAlive();
        continue;
      }
      try {
        call(listener);
      } catch (...) {
        Log::Exception(Text("The listener ", listeners_[i].callback.Name()));
      }
    }
  }

 private:
  std::size_t PlaceOfResponses() const;  ///< before the listeners with a priority of 0 and more
  void Respond() const;
  void Defer(const EventListener& listener);
  void Tidy();
  void LogRaise();
  bool RefuseRaise();

  std::vector<EventListener> listeners_;  ///< by priority; behind them those that are to join
  std::size_t joined_ = 0;
  int depth_ = 0;        ///< raises under way, one inside the other
  bool untidy_ = false;  ///< there are removed or dead ones to drop when the raise has ended
  std::string displayName_;
};

}  // namespace halvorn

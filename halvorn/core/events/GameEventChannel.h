#pragma once

#include <tuple>
#include <type_traits>

#include "halvorn/core/events/GameEvent.h"

namespace halvorn {

/// A channel that tells its listeners something; those without arguments may listen too.
template <class... Arguments>
class TypedGameEvent : public GameEvent {
 public:
  using Callback = Delegate<void(Arguments...)>;
  using GameEvent::AddDeferredListener, GameEvent::AddListener, GameEvent::HasListener,
      GameEvent::RemoveListener;

  void AddListener(const Callback& callback, ListenerOptions options = {}) {
    Add(callback, false, options);
  }
  /// What it takes is gone by the next frame, so it is called at once all the same.
  void AddDeferredListener(const Callback& callback, ListenerOptions options = {}) {
    Add(callback, true, options);
  }
  void RemoveListener(const Callback& callback) { Remove(callback); }
  bool HasListener(const Callback& callback, bool deferred = false) const {
    return Has(callback, deferred);
  }

  void Raise(Arguments... arguments) {
    if (!IsMainThread()) return QueueRaise(std::move(arguments)...);
    if (!BeginRaise()) return;
    ForEachListener(true, [&](const EventListener& listener) {
      if (const auto callback = listener.callback.As<void(Arguments...)>())
        callback(arguments...);
      else
        Invoke(listener);
    });
    EndRaise();
  }

  /// Raises it in the next frame; may be called from any thread.
  void QueueRaise(Arguments... arguments) {
    struct Later final : Errand {
      Later(Ref<TypedGameEvent> channel, Arguments... arguments)
          : channel(channel), arguments(std::move(arguments)...) {}
      void Run() override {
        if (channel) std::apply([&](auto&... each) { channel->Raise(each...); }, arguments);
      }
      Ref<TypedGameEvent> channel;
      std::tuple<Arguments...> arguments;
    };
    RunOnMainThread(std::make_unique<Later>(this, std::move(arguments)...));
  }
};

/// A channel that asks a question. The first listener, by priority, whose answer is not the default
/// decides; those without a result are told in any case.
template <class Result, class... Arguments>
class QueryGameEvent : public GameEvent {
 public:
  explicit QueryGameEvent(Result defaultValue = {}) : defaultValue(std::move(defaultValue)) {}

  Result defaultValue;

  /// Callbacks may leave out the arguments, the result, or both.
  template <auto F>
  void AddListener(Binding<F> callback, ListenerOptions options = {}) {
    Add(Typed(callback), false, options);
  }
  template <auto F>
  void RemoveListener(Binding<F> callback) {
    Remove(Typed(callback));
  }
  template <auto F>
  bool HasListener(Binding<F> callback) const {
    return Has(Typed(callback), false);
  }

  /// Main thread only.
  Result Raise(Arguments... arguments) {
    Result result = defaultValue;
    if (!IsMainThread()) {
      Log::Error(Text("Only the main thread may ask \"", DisplayName(), "\""));
      return result;
    }
    if (!BeginRaise()) return result;
    bool decided = false;
    ForEachListener(false, [&](const EventListener& listener) {
      const auto full = listener.callback.As<Result(Arguments...)>();
      const auto brief = listener.callback.As<Result()>();
      if (!full && !brief) return Invoke(listener);
      if (decided) return;
      result = full ? full(arguments...) : brief();
      decided = !(result == defaultValue);
    });
    EndRaise();
    return result;
  }

 private:
  template <auto F>
  static AnyDelegate Typed(Binding<F> callback) {
    if constexpr (Binding<F>::template kTakes<Result, Arguments...>)
      return Delegate<Result(Arguments...)>(callback);
    else if constexpr (Binding<F>::template kTakes<Result>)
      return Delegate<Result()>(callback);
    else
      return Delegate<void()>(callback);
  }
};

/// How the game declares its channels: `static inline GameEventChannel<int> ScoreChanged;`
template <class... Arguments>
using GameEventChannel =
    std::conditional_t<sizeof...(Arguments) == 0, GameEvent, TypedGameEvent<Arguments...>>;
template <class Result, class... Arguments>
using QueryEventChannel = QueryGameEvent<Result, Arguments...>;

}  // namespace halvorn

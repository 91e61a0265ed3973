#pragma once

#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "engine/base/Delegate.h"
#include "engine/base/Static.h"
#include "engine/base/Text.h"
#include "halvorn/Engine.h"

namespace halvorn {

struct EventNotFoundException : std::runtime_error {
  using runtime_error::runtime_error;
};
struct MissingReceiverException : std::runtime_error {
  using runtime_error::runtime_error;
};

/// Calls by name across the whole game, for code that must not know who answers. One name belongs
/// to one signature, which both sides spell out; Words.h has the names:
///
///   NamedEventRegistry::Subscribe<void(Ref<Object>)>("Fall", Bind<&Pool::Catch>(this));
///   NamedEventRegistry::Send<void(Ref<Object>)>("Fall", shot);
///
/// Wrong names, signatures and empty references throw.
class NamedEventRegistry {
 public:
  template <class Signature>
  static void Subscribe(std::string_view name,
                        const std::type_identity_t<Delegate<Signature>>& handler) {
    if (name.empty() || !handler)
      throw std::invalid_argument("A subscription needs name and handler");
    Event& event = (*events_)[std::string(name)];
    if (!event.form) event.form = handler;
    Check<Signature>(name, event);
    event.handlers.push_back(handler);
  }

  /// Removes one subscription; false when there was none.
  template <class Signature>
  static bool Unsubscribe(std::string_view name,
                          const std::type_identity_t<Delegate<Signature>>& handler) {
    Event* event = Find(name);
    if (!event) throw EventNotFoundException(Text("Nobody ever subscribed to ", name));
    Check<Signature>(name, *event);
    return Remove(*event, handler);
  }

  /// Calls all handlers, in order of subscription, and gives the last answer; an empty one if there
  /// is nobody.
  template <class Signature, class... Arguments>
  static auto Send(std::string_view name, const Arguments&... arguments) {
    return Sender<Signature>::Send(name, false, arguments...);
  }
  /// The same; throws when nobody ever subscribed.
  template <class Signature, class... Arguments>
  static auto SendRequired(std::string_view name, const Arguments&... arguments) {
    return Sender<Signature>::Send(name, true, arguments...);
  }

 private:
  struct Event {
    AnyDelegate form;  ///< the first handler ever; all others have its signature
    std::vector<AnyDelegate> handlers;
  };

  template <class Signature>
  struct Sender;
  template <class R, class... Arguments>
  struct Sender<R(Arguments...)> {
    static R Send(std::string_view name, bool required, const Arguments&... arguments) {
      if (name.empty()) throw std::invalid_argument("An event needs a name");
      (CheckArgument(name, arguments), ...);
      const Event* event = Find(name);
      if (!event && required) throw MissingReceiverException(Text("Nobody receives ", name));
      std::vector<AnyDelegate> handlers;  // they may come and go meanwhile
      if (event) {
        Check<R(Arguments...)>(name, *event);
        handlers = event->handlers;
      }
      if constexpr (std::is_void_v<R>) {
        for (const AnyDelegate& handler : handlers)
          if (Listens(*event, handler)) handler.As<R(Arguments...)>()(arguments...);
      } else {
        R answer{};
        for (const AnyDelegate& handler : handlers)
          if (Listens(*event, handler)) answer = handler.As<R(Arguments...)>()(arguments...);
        return answer;
      }
    }
  };

  template <class T>
  static void CheckArgument(std::string_view name, const T& argument) {
    if constexpr (requires { argument.IsLost(); })
      if (!argument) throw std::invalid_argument(Text(name, " is sent without its object"));
  }
  template <class Signature>
  static void Check(std::string_view name, const Event& event) {
    if (!event.form.As<Signature>())
      throw std::invalid_argument(Text(name, " is sent with other arguments"));
  }

  static Event* Find(std::string_view name);
  static bool Remove(Event& event, const AnyDelegate& handler);
  /// It hasn't left or died since the call began.
  static bool Listens(const Event& event, const AnyDelegate& handler);

  static inline Static<std::map<std::string, Event, std::less<>>> events_;
};

}  // namespace halvorn

#pragma once

#include <memory>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "engine/base/Delegate.h"
#include "engine/base/Kind.h"
#include "engine/scene/Component.h"
#include "halvorn/Engine.h"

namespace halvorn {

class RouterMessage;

/// Who is called for one side of a router message. Components are bound to it by the name of an
/// operation, see Words.h; code may add callbacks of its own.
class HandlerSlot {
 public:
  enum Binding : std::uint8_t {
    kAdds,                ///< all handlers are called, in order of binding
    kReplaces,            ///< a new one takes the place of the one before
    kReplacesReluctantly  ///< the same, with a warning
  };

  const RouterMessage& message;
  const std::string_view word;  ///< how the names of its operations begin
  const Binding binding;
  const Kind* const parameter;  ///< null when handlers take nothing
  const Kind* const result;     ///< null when they give nothing

  /// Whether an operation takes and gives what its handlers must.
  bool Fits(const Operation& operation) const;
  bool IsBound() const;
  void Bind(Component& target, const Operation& operation);
  /// Takes all handlers of an object off.
  void Unbind(const Tracked& target);
  /// The handlers in the order of their calls, for people: "FirstPersonMotor.OnStart_Jump".
  std::string Describe() const;

 protected:
  struct Handler {
    Ref<Tracked> target;
    const Operation* operation;  ///< null for callbacks added by code
    AnyDelegate callback;

    bool IsAlive() const { return operation ? bool(target) : callback.IsAlive(); }
  };
  using Handlers = std::vector<Handler>;

  HandlerSlot(RouterMessage& message, std::string_view word, Binding binding, const Kind* parameter,
              const Kind* result);
  HandlerSlot(const HandlerSlot&) = delete;

  void Add(Handler handler);
  void Remove(const AnyDelegate& callback);
  void Failed(const Handler& handler) const;

  /// Never changed, only replaced: a call goes on with those that were bound when it began.
  std::shared_ptr<const Handlers> handlers_ = std::make_shared<Handlers>();
};

/// The same with its signature: at most one argument, and maybe an answer.
template <class Signature>
class HandlerList;

template <class R, class... Arguments>
class HandlerList<R(Arguments...)> : public HandlerSlot {
  static_assert(sizeof...(Arguments) <= 1);
  static constexpr bool kTells = std::is_void_v<R>;
  using Answer = std::conditional_t<kTells, std::monostate, R>;

 public:
  /// `otherwise` is the answer while nobody is bound.
  HandlerList(RouterMessage& message, std::string_view word, Binding binding = kAdds,
              Answer otherwise = {})
      : HandlerSlot(message, word, binding, ParameterKind(), ResultKind()),
        otherwise_(std::move(otherwise)) {}

  using Callback = Delegate<R(Arguments...)>;
  void Add(const Callback& callback) { HandlerSlot::Add({callback.Receiver(), nullptr, callback}); }
  void Remove(const Callback& callback) { HandlerSlot::Remove(callback); }

  /// Calls all; the answer is that of the last.
  R operator()(Arguments... arguments) const {
    const auto handlers = handlers_;
    if constexpr (kTells) {
      for (const Handler& handler : *handlers) {
        try {
          if (handler.IsAlive()) Call(handler, arguments...);
        } catch (...) {
          Failed(handler);
        }
      }
    } else {
      Answer answer = otherwise_;
      for (const Handler& handler : *handlers)
        if (handler.IsAlive()) answer = Call(handler, arguments...);
      return answer;
    }
  }

  /// Asks one after the other until one says no.
  bool AllAgree(Arguments... arguments) const {
    const auto handlers = handlers_;
    for (const Handler& handler : *handlers)
      if (handler.IsAlive() && !Call(handler, arguments...)) return false;
    return true;
  }

 private:
  static const Kind* ParameterKind() {
    if constexpr (sizeof...(Arguments) == 0)
      return nullptr;
    else
      return (&KindOf<std::remove_cvref_t<Arguments>>(), ...);
  }
  static const Kind* ResultKind() {
    if constexpr (kTells)
      return nullptr;
    else
      return &KindOf<R>();
  }

  static R Call(const Handler& handler, Arguments... arguments) {
    if (!handler.operation) return handler.callback.As<R(Arguments...)>()(arguments...);
    auto& target = static_cast<Object&>(*handler.target);
    void* const values[] = {&arguments..., nullptr};
    if constexpr (kTells) {
      handler.operation->invoke(target, values, nullptr);
    } else {
      Answer answer{};
      handler.operation->invoke(target, values, &answer);
      return answer;
    }
  }

  const Answer otherwise_;
};

}  // namespace halvorn

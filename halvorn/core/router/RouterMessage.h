#pragma once

#include <string>
#include <vector>

#include "halvorn/core/Words.h"
#include "halvorn/core/router/HandlerList.h"

namespace halvorn {

class MessageRouter;

/// Something that the parts of one object tell or ask one another through their router, without
/// knowing who answers. A router lists its messages as fields, each with its own name:
///
///   RouterEvent<float> FallImpact{this, "FallImpact"};
class RouterMessage : public Tracked {
 public:
  const std::string name;

  const std::vector<HandlerSlot*>& Slots() const { return slots_; }
  /// Takes all handlers of an object off.
  virtual void Unbind(const Tracked& target);

 protected:
  RouterMessage(MessageRouter* router, std::string_view name);
  RouterMessage(const RouterMessage&) = delete;

 private:
  friend class HandlerSlot;
  std::vector<HandlerSlot*> slots_;
};

/// Tells that something happens: `void OnEvent_Stop()`.
class RouterSignal : public RouterMessage {
 public:
  RouterSignal(MessageRouter* router, std::string_view name) : RouterMessage(router, name) {}
  void Send() const { handlers(); }

  HandlerList<void()> handlers{*this, HandlerWords::kEvent};
};

/// Tells everybody a value: `void OnEvent_FallImpact(float speed)`.
template <class T>
class RouterEvent : public RouterMessage {
 public:
  RouterEvent(MessageRouter* router, std::string_view name) : RouterMessage(router, name) {}
  void Send(T value) const { handlers(std::move(value)); }

  HandlerList<void(T)> handlers{*this, HandlerWords::kEvent};
};

/// Tells everybody a value and gets the answer of the one bound last.
template <class T, class R>
class RouterRequest : public RouterMessage {
 public:
  RouterRequest(MessageRouter* router, std::string_view name) : RouterMessage(router, name) {}
  R Send(T value) const { return handlers(std::move(value)); }

  HandlerList<R(T)> handlers{*this, HandlerWords::kEvent};
};

/// Asks one component for a yes or no, `bool OnAsk_CanWield(Ref<Weapon> weapon)`; yes while nobody
/// answers.
template <class... T>
class RouterQuery : public RouterMessage {
 public:
  RouterQuery(MessageRouter* router, std::string_view name) : RouterMessage(router, name) {}
  bool Ask(T... about) const { return handler(std::move(about)...); }

  HandlerList<bool(T...)> handler{
      *this, HandlerWords::kAsk,
      sizeof...(T) ? HandlerSlot::kReplacesReluctantly : HandlerSlot::kReplaces, true};
};

/// A value that one component keeps: `Vector3 OnGet_Position()`, `void OnSet_Position(Vector3)`.
/// While nobody does, the router keeps what is written, beginning with `value`.
template <class T>
class RouterProperty : public RouterMessage {
 public:
  RouterProperty(MessageRouter* router, std::string_view name, T value = {})
      : RouterMessage(router, name), value_(std::move(value)) {}

  T Get() const { return getter.IsBound() ? getter() : value_; }
  void Set(T value) {
    if (setter.IsBound())
      setter(std::move(value));
    else if (!getter.IsBound())
      value_ = std::move(value);
  }

  HandlerList<T()> getter{*this, HandlerWords::kGet, HandlerSlot::kReplaces};
  HandlerList<void(T)> setter{*this, HandlerWords::kSet, HandlerSlot::kReplaces};

 private:
  T value_;
};

}  // namespace halvorn

#pragma once

#include <string_view>

#include "engine/base/Tracked.h"

namespace engine {

namespace detail {

/// "Ring" for &AlarmBell::Ring, read from the compiler's own spelling of F.
template <auto F>
constexpr std::string_view FunctionName() {
  std::string_view name = __PRETTY_FUNCTION__;
  name.remove_prefix(name.find("F = ") + 4);
  name = name.substr(0, name.find_first_of(";]"));
  if (const auto cast = name.rfind(")&"); cast != name.npos) name.remove_prefix(cast + 2);
  if (const auto open = name.find_first_of("(<", 1); open != name.npos && name[0] != '(')
    name = name.substr(0, open);
  if (const auto colon = name.rfind(':'); colon != name.npos) name.remove_prefix(colon + 1);
  while (!name.empty() && (name.back() == ')' || name.back() == ' ')) name.remove_suffix(1);
  while (!name.empty() && (name.front() == '(' || name.front() == '&')) name.remove_prefix(1);
  return name;
}

template <class F>
struct MemberClass {
  using Type = void;
};
template <class R, class C>
struct MemberClass<R C::*> {
  using Type = C;
};

}  // namespace detail

template <class Signature>
class Delegate;

/// A callback that can be compared, removed and named: a receiver and one of its operations, or a
/// free function. Made by Bind. It never keeps its receiver alive; whoever keeps delegates skips
/// and drops those that are no longer IsAlive.
template <class R, class... Arguments>
class Delegate<R(Arguments...)> {
 public:
  struct Target {
    R (*invoke)(Tracked* receiver, Arguments... arguments);
    std::string_view name;
    bool free;
  };

  Delegate() = default;
  Delegate(std::nullptr_t) {}
  Delegate(Handle receiver, const Target& target) : receiver_(receiver), target_(&target) {}

  /// Throws MissingReference when it is none or its receiver is gone.
  R operator()(Arguments... arguments) const {
    Tracked* receiver = Slots::Find(receiver_);
    if (!target_ || (!receiver && !target_->free)) ThrowMissing(receiver_, typeid(Delegate));
    return target_->invoke(receiver, static_cast<Arguments&&>(arguments)...);
  }

  explicit operator bool() const { return target_; }
  bool IsAlive() const { return target_ && (target_->free || Slots::Find(receiver_)); }
  std::string_view Name() const { return target_ ? target_->name : std::string_view(); }

  /// The object called, or none for a free function.
  Ref<Tracked> Receiver() const { return Ref<Tracked>::From(receiver_); }
  /// The receiver as a T; none when it is something else or gone.
  template <class T>
  Ref<T> ReceiverAs() const {
    return dynamic_cast<T*>(Slots::Find(receiver_));
  }

  friend bool operator==(const Delegate&, const Delegate&) = default;

 private:
  Handle receiver_;
  const Target* target_ = nullptr;
};

/// What Bind gives; becomes a Delegate of any signature that F can be called with.
template <auto F>
struct Binding {
  Handle receiver;

  template <class R, class... Arguments>
  operator Delegate<R(Arguments...)>() const {
    return {receiver, kTarget<R, Arguments...>};
  }

 private:
  using Class = typename detail::MemberClass<decltype(F)>::Type;

  template <class R, class... Arguments>
  static R Invoke(Tracked* receiver, Arguments... arguments) {
    if constexpr (std::is_void_v<Class>) {
      return F(static_cast<Arguments&&>(arguments)...);
    } else if constexpr (std::is_base_of_v<Tracked, Class>) {
      return (static_cast<Class*>(receiver)->*F)(static_cast<Arguments&&>(arguments)...);
    } else {
      return (dynamic_cast<Class&>(*receiver).*F)(static_cast<Arguments&&>(arguments)...);
    }
  }
  template <class R, class... Arguments>
  static inline const typename Delegate<R(Arguments...)>::Target kTarget{
      &Invoke<R, Arguments...>, detail::FunctionName<F>(), std::is_void_v<Class>};
};

/// Bind<&AlarmBell::Ring>(this), or Bind<&FreeFunction>().
template <auto F>
Binding<F> Bind(Ref<Tracked> receiver = {}) {
  return {receiver.Id()};
}

}  // namespace engine

template <class Signature>
struct std::hash<engine::Delegate<Signature>> {
  std::size_t operator()(const engine::Delegate<Signature>& delegate) const {
    return std::hash<engine::Handle>()(delegate.Receiver().Id()) ^
           std::hash<std::string_view>()(delegate.Name());
  }
};

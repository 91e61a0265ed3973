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
  constexpr std::string_view kNameless = "(anonymous namespace)::";
  if (const auto scope = name.rfind(kNameless); scope != name.npos)
    name.remove_prefix(scope + kNameless.size());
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

/// A delegate whose signature is only known at run time, so that one list can hold several kinds.
class AnyDelegate {
 public:
  AnyDelegate() = default;

  explicit operator bool() const { return target_; }
  bool IsAlive() const { return target_ && !Slots::IsLost(receiver_); }
  std::string_view Name() const { return target_ ? target_->name : std::string_view(); }

  /// The object called, or none for a free function.
  Ref<Tracked> Receiver() const { return Ref<Tracked>::From(receiver_); }
  /// The receiver as a T; none when it is something else or gone.
  template <class T>
  Ref<T> ReceiverAs() const {
    return dynamic_cast<T*>(Slots::Find(receiver_));
  }

  /// With its signature; none when it has another one.
  template <class Signature>
  Delegate<Signature> As() const {
    using Typed = Delegate<Signature>;
    if (!target_ || target_->signature != &kSignature<Signature>) return {};
    return Typed(receiver_, static_cast<const typename Typed::Target&>(*target_));
  }

  friend bool operator==(const AnyDelegate&, const AnyDelegate&) = default;

 protected:
  template <class Signature>
  static inline const char kSignature = 0;  // only its address counts

  struct Function {
    std::string_view name;
    const void* signature;
  };
  AnyDelegate(Handle receiver, const Function* target) : receiver_(receiver), target_(target) {}

  Handle receiver_;
  const Function* target_ = nullptr;
};

/// A callback that can be compared, removed and named: a receiver and one of its operations, or a
/// free function. Made by Bind. It never keeps its receiver alive; whoever keeps delegates skips
/// and drops those that are no longer IsAlive.
template <class R, class... Arguments>
class Delegate<R(Arguments...)> : public AnyDelegate {
 public:
  struct Target : Function {
    using Call = R (*)(Tracked* receiver, Arguments... arguments);
    constexpr Target(Call invoke, std::string_view name)
        : Function{name, &kSignature<R(Arguments...)>}, invoke(invoke) {}
    Call invoke;
  };

  Delegate() = default;
  Delegate(std::nullptr_t) {}
  Delegate(Handle receiver, const Target& target) : AnyDelegate(receiver, &target) {}

  /// Throws MissingReference when it is none or its receiver is gone.
  R operator()(Arguments... arguments) const {
    if (!IsAlive()) ThrowMissing(this, receiver_, typeid(Delegate));
    return static_cast<const Target*>(target_)->invoke(Slots::Find(receiver_),
                                                       static_cast<Arguments&&>(arguments)...);
  }

  friend bool operator==(const Delegate&, const Delegate&) = default;
};

/// What Bind gives; becomes a Delegate of any signature that F can be called with.
template <auto F>
struct Binding {
  using Class = typename detail::MemberClass<decltype(F)>::Type;

  template <class R, class... Arguments>
  static constexpr bool kTakes = [] {
    if constexpr (std::is_void_v<Class>)
      return std::is_invocable_r_v<R, decltype(F), Arguments...>;
    else
      return std::is_invocable_r_v<R, decltype(F), Class&, Arguments...>;
  }();

  Handle receiver;

  template <class R, class... Arguments>
  requires(kTakes<R, Arguments...>) operator Delegate<R(Arguments...)>() const {
    return {receiver, kTarget<R, Arguments...>};
  }

 private:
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
  static inline const typename Delegate<R(Arguments...)>::Target kTarget{&Invoke<R, Arguments...>,
                                                                         detail::FunctionName<F>()};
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

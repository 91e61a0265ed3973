// For .cpp files: the short lists that make a class, a record or an enumeration known by name.
//
//   DESCRIBE(AlarmBell, FIELDS(ringTime, loudness), CALLS(Ring), STATICS(allSilent))
//   RECORD(ShotEntry, weapon, count)
//   ENUM(Ease, Linear, InOut)
//
// A private field `volume_` is known as "volume". After 128 names comes a second FIELDS.
#pragma once

#include <type_traits>
#include <utility>

#include "engine/base/AtStart.h"
#include "engine/base/ForEach.h"
#include "engine/base/Kind.h"
#include "engine/base/Static.h"
#include "engine/base/TypeInfo.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Messages.h"
#include "engine/scene/Transform.h"  // every component speaks of places

namespace engine::detail {

template <class C, class R, class... A>
constexpr bool Overrides(R (C::*)(A...)) {
  return !std::is_same_v<C, Behaviour>;
}

constexpr std::string_view FieldName(std::string_view name) {
  return name.ends_with('_') ? name.substr(0, name.size() - 1) : name;
}

template <class T>
Object* Make() {
  return new T;
}

// A value with static storage, whether it starts anew with every game or not.
template <class T>
T& Plain(T& value) {
  return value;
}
template <class T>
T& Plain(Static<T>& value) {
  return *value;
}

/// Makes an Operation of a member function, or of a static one with C = Object; arguments arrive as
/// pointers to values.
template <class C, class R, class... A>
struct Signature {
  template <auto F>
  static Operation Describe(std::string_view name) {
    Operation operation{
        name, {&KindOf<std::remove_cvref_t<A>>()...}, nullptr, nullptr, kIsStatic<F>};
    if constexpr (!std::is_void_v<R>) operation.result = &KindOf<std::remove_cvref_t<R>>();
    operation.invoke = [](Object& self, void* const* arguments, void* result) {
      Invoke<F>(static_cast<C&>(self), arguments, result, std::index_sequence_for<A...>());
    };
    return operation;
  }

 private:
  template <auto F>
  static constexpr bool kIsStatic = !std::is_member_function_pointer_v<decltype(F)>;

  template <auto F, std::size_t... I>
  static void Invoke([[maybe_unused]] C& self, [[maybe_unused]] void* const* arguments,
                     [[maybe_unused]] void* result, std::index_sequence<I...>) {
    auto call = [&]() -> R {
      if constexpr (kIsStatic<F>)
        return F(*static_cast<std::remove_cvref_t<A>*>(arguments[I])...);
      else
        return (self.*F)(*static_cast<std::remove_cvref_t<A>*>(arguments[I])...);
    };
    if constexpr (std::is_void_v<R>) {
      call();
    } else {
      decltype(auto) value = call();
      if (result) *static_cast<std::remove_cvref_t<R>*>(result) = value;
    }
  }
};

template <class C, class R, class... A>
Signature<C, R, A...> SignatureOf(R (C::*)(A...));
template <class C, class R, class... A>
Signature<C, R, A...> SignatureOf(R (C::*)(A...) const);
template <class R, class... A>
Signature<Object, R, A...> SignatureOf(R (*)(A...));

template <auto F>
Operation Describe(std::string_view name) {
  return decltype(SignatureOf(F))::template Describe<F>(name);
}

}  // namespace engine::detail

#define ENGINE_OVERRIDE_BIT(message) \
  (::engine::detail::Overrides(&S::message) ? ::engine::Bit(::engine::MessageIndex::message) : 0) |

/// Makes a class with TYPE in its body known: its fields and operations, inherited ones included.
#define DESCRIBE(T, ...) DESCRIBE_AS(#T, T, __VA_ARGS__)

/// The same under a name of your own, for classes whose names exist twice.
#define DESCRIBE_AS(typeName, T, ...)                                             \
  const ::engine::TypeInfo& T::Info() {                                           \
    static const ::engine::TypeInfo info = [] {                                   \
      ::engine::TypeInfo it = Super::Info();                                      \
      it.name = typeName;                                                         \
      it.base = &Super::Info();                                                   \
      it.type = &typeid(T);                                                       \
      it.make = nullptr;                                                          \
      if constexpr (!std::is_abstract_v<T>) it.make = &::engine::detail::Make<T>; \
      it.messages = []<class S>() -> std::uint64_t {                              \
        if constexpr (std::is_base_of_v<::engine::Behaviour, S>)                  \
          return ENGINE_MESSAGES(ENGINE_OVERRIDE_BIT) 0;                          \
        else                                                                      \
          return 0;                                                               \
      }.template operator()<T>();                                                 \
      __VA_ARGS__;                                                                \
      return it;                                                                  \
    }();                                                                          \
    return info;                                                                  \
  }                                                                               \
  const bool T::described_ = ::engine::TypeInfo::Enrol(typeName, &T::Info);

#define FIELDS(...) FOR_EACH(ENGINE_FIELD, __VA_ARGS__) void()
#define ENGINE_FIELD(f)                                                                         \
  it.fields.push_back({::engine::detail::FieldName(#f), &::engine::KindOf<decltype(Self::f)>(), \
                       [](void* owner) -> void* {                                               \
                         return &static_cast<Self*>(static_cast<::engine::Object*>(owner))->f;  \
                       }});

/// Values of the class itself, which the console may set.
#define STATICS(...) FOR_EACH(ENGINE_STATIC, __VA_ARGS__) void()
#define ENGINE_STATIC(s)                                                                         \
  it.statics.push_back(                                                                          \
      {::engine::detail::FieldName(#s),                                                          \
       &::engine::KindOf<std::remove_reference_t<decltype(::engine::detail::Plain(Self::s))>>(), \
       [](void*) -> void* { return &::engine::detail::Plain(Self::s); }});

#define CALLS(...) FOR_EACH(ENGINE_CALL, __VA_ARGS__) void()
#define ENGINE_CALL(c) it.operations.push_back(::engine::detail::Describe<&Self::c>(#c));

/// A further name for an operation.
#define ALIAS(alias, c) it.operations.push_back(::engine::detail::Describe<&Self::c>(#alias))

/// Makes a plain struct readable and writable by field names: RECORD(ShotEntry, weapon, count)
#define RECORD(T, ...)                           \
  AT_START(::engine::EnrolRecord(typeid(T), [] { \
    using Record = T;                            \
    std::vector<::engine::Field> fields;         \
    FOR_EACH(ENGINE_RECORD_FIELD, __VA_ARGS__)   \
    return fields;                               \
  }));
#define ENGINE_RECORD_FIELD(f)                                                                 \
  fields.push_back({::engine::detail::FieldName(#f), &::engine::KindOf<decltype(Record::f)>(), \
                    [](void* owner) -> void* { return &static_cast<Record*>(owner)->f; }});

/// Lists the names of an enumeration's values.
#define ENUM(T, ...)                           \
  AT_START(::engine::EnrolEnum(typeid(T), [] { \
    using Enum = T;                            \
    std::vector<::engine::EnumName> names;     \
    FOR_EACH(ENGINE_ENUM_NAME, __VA_ARGS__)    \
    return names;                              \
  }()));
#define ENGINE_ENUM_NAME(n) names.push_back({#n, static_cast<std::int64_t>(Enum::n)});

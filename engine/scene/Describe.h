// For .cpp files: the short lists that make a class, a record or an enumeration known by name.
//   DESCRIBE(AlarmBell, FIELDS(ringTime), CALLS(Ring), STATICS(allSilent), NEEDS(Animator))
//   RECORD(ShotEntry, weapon, count)
//   ENUM(Ease, Linear, InOut)
//
// A private field `volume_` is known as "volume". After 128 names comes a second FIELDS.
#pragma once

#include <initializer_list>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/base/AtStart.h"
#include "engine/base/Color.h"
#include "engine/base/ForEach.h"
#include "engine/base/Kind.h"
#include "engine/base/Static.h"
#include "engine/base/TypeInfo.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Messages.h"
#include "engine/scene/Transform.h"  // every component speaks of places

namespace engine::detail {

/// Whether a message belongs to another class than Behaviour, which has all of them.
template <class Message>
inline constexpr bool kOverrides = true;
template <class R, class... A>
inline constexpr bool kOverrides<R (Behaviour::*)(A...)> = false;

// What the lists below write down: constants, so that a list of any length is hardly any code.
using GetKind = const Kind& (*)();
struct FieldRow {
  const char* name;
  GetKind kind;
  void* (*address)(void* owner);
};
struct OperationRow {
  const char* name;
  const GetKind* parameters;  ///< up to a null
  GetKind result;             ///< null when it gives nothing back
  void (*invoke)(Object& self, void* const* arguments, void* result);
  bool isStatic;
};
void Add(std::vector<Field>& fields, std::initializer_list<FieldRow> rows);
void Demand(std::vector<Field>& fields, std::initializer_list<std::string_view> names);
void Add(std::vector<Operation>& operations, std::initializer_list<OperationRow> rows);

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

/// Makes the row of a member function, or of a static one with C = Object; arguments arrive as
/// pointers to values.
template <class C, class R, class... A>
struct Signature {
  template <auto F>
  static constexpr OperationRow Describe(const char* name) {
    GetKind result = nullptr;
    if constexpr (!std::is_void_v<R>) result = &KindOf<std::remove_cvref_t<R>>;
    return {name, kParameters, result, &Invoke<F>, !std::is_member_function_pointer_v<decltype(F)>};
  }

 private:
  static constexpr GetKind kParameters[] = {&KindOf<std::remove_cvref_t<A>>..., nullptr};

  template <auto F>
  static void Invoke(Object& self, void* const* arguments, [[maybe_unused]] void* result) {
    if constexpr (std::is_void_v<R>) {
      Call<F>(self, arguments, std::index_sequence_for<A...>());
    } else {
      decltype(auto) value = Call<F>(self, arguments, std::index_sequence_for<A...>());
      if (result) *static_cast<std::remove_cvref_t<R>*>(result) = value;
    }
  }
  template <auto F, std::size_t... I>
  static R Call([[maybe_unused]] Object& self, [[maybe_unused]] void* const* arguments,
                std::index_sequence<I...>) {
    if constexpr (std::is_member_function_pointer_v<decltype(F)>)
      return (static_cast<C&>(self).*F)(*static_cast<std::remove_cvref_t<A>*>(arguments[I])...);
    else
      return F(*static_cast<std::remove_cvref_t<A>*>(arguments[I])...);
  }
};

template <class C, class R, class... A>
Signature<C, R, A...> SignatureOf(R (C::*)(A...));
template <class C, class R, class... A>
Signature<C, R, A...> SignatureOf(R (C::*)(A...) const);
template <class R, class... A>
Signature<Object, R, A...> SignatureOf(R (*)(A...));

template <auto F>
constexpr OperationRow Describe(const char* name) {
  return decltype(SignatureOf(F))::template Describe<F>(name);
}

}  // namespace engine::detail

namespace engine {

// What nearly every class has fields of is worked out once, in Describe.cpp.
#define ENGINE_COMMON_KINDS(declare)                                                               \
  declare(bool) declare(int) declare(float) declare(std::string) declare(Vector2) declare(Vector3) \
      declare(Color) declare(Ref<GameObject>) declare(Ref<Transform>) declare(Ref<Behaviour>)      \
          declare(std::vector<Ref<GameObject>>) declare(std::vector<Ref<Transform>>)
#define ENGINE_DECLARE_KIND(...) extern template const Kind& KindOf<__VA_ARGS__>();
ENGINE_COMMON_KINDS(ENGINE_DECLARE_KIND)

}  // namespace engine

#define ENGINE_OVERRIDE_BIT(message)                    \
  (::engine::detail::kOverrides<decltype(&S::message)>  \
       ? ::engine::Bit(::engine::MessageIndex::message) \
       : 0) |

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

#define FIELDS(...) ::engine::detail::Add(it.fields, {FOR_EACH(ENGINE_FIELD, __VA_ARGS__)})
#define ENGINE_FIELD(f)                                                    \
  {#f, &::engine::KindOf<decltype(Self::f)>, [](void* owner) -> void* {    \
     return &static_cast<Self*>(static_cast<::engine::Object*>(owner))->f; \
   }},

/// Values of the class itself, which the console may set.
#define STATICS(...) ::engine::detail::Add(it.statics, {FOR_EACH(ENGINE_STATIC, __VA_ARGS__)})
#define ENGINE_STATIC(s)                                                                       \
  {#s, &::engine::KindOf<std::remove_reference_t<decltype(::engine::detail::Plain(Self::s))>>, \
   [](void*) -> void* { return &::engine::detail::Plain(Self::s); }},

#define CALLS(...) ::engine::detail::Add(it.operations, {FOR_EACH(ENGINE_CALL, __VA_ARGS__)})
#define ENGINE_CALL(c) ::engine::detail::Describe<&Self::c>(#c),

/// Components that must stand beside it, or else whoever builds one is told: NEEDS(Rigidbody)
#define NEEDS(...) it.needs.insert(it.needs.end(), {FOR_EACH(ENGINE_NEED, __VA_ARGS__)})
#define ENGINE_NEED(c) &c::Info,

/// Fields that may not stay empty, or 0, or else whoever left one out is told: MUST_HAVE(target)
#define MUST_HAVE(...) ::engine::detail::Demand(it.fields, {FOR_EACH(ENGINE_DEMAND, __VA_ARGS__)})
#define ENGINE_DEMAND(f) (static_cast<void>(&Self::f), #f),

/// A further name for an operation.
#define ALIAS(alias, c) \
  ::engine::detail::Add(it.operations, {::engine::detail::Describe<&Self::c>(#alias)})

/// Makes a plain struct readable and writable by field names: RECORD(ShotEntry, weapon, count)
#define RECORD(T, ...)                                                           \
  AT_START(::engine::EnrolRecord(typeid(T), [] {                                 \
    using Record = T;                                                            \
    std::vector<::engine::Field> fields;                                         \
    ::engine::detail::Add(fields, {FOR_EACH(ENGINE_RECORD_FIELD, __VA_ARGS__)}); \
    return fields;                                                               \
  }));
#define ENGINE_RECORD_FIELD(f)                 \
  {#f, &::engine::KindOf<decltype(Record::f)>, \
   [](void* owner) -> void* { return &static_cast<Record*>(owner)->f; }},

/// Lists the names of an enumeration's values.
#define ENUM(T, ...)                           \
  AT_START(::engine::EnrolEnum(typeid(T), [] { \
    using Enum = T;                            \
    std::vector<::engine::EnumName> names;     \
    FOR_EACH(ENGINE_ENUM_NAME, __VA_ARGS__)    \
    return names;                              \
  }()));
#define ENGINE_ENUM_NAME(n) names.push_back({#n, static_cast<std::int64_t>(Enum::n)});

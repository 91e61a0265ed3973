#pragma once

#include <concepts>
#include <cstdint>
#include <map>
#include <string>
#include <type_traits>
#include <typeinfo>
#include <unordered_map>
#include <vector>

#include "engine/base/Tracked.h"
#include "engine/base/TypeInfo.h"

namespace engine {

struct Vector2;
struct Vector3;
struct Vector4;
struct Quaternion;
struct Color;
struct Vector2Int;
struct Vector3Int;

/// How to handle a value whose type is only known at run time: copy it, read it, write it.
struct Kind {
  enum Shape : std::uint8_t {
    kOther,      ///< can only be copied, or is read and written by a format of its own
    kBool,       ///< bool
    kInteger,    ///< any whole number, through getInteger and setInteger
    kEnum,       ///< the same, with names in EnumNames
    kNumber,     ///< float or double, through getNumber and setNumber
    kText,       ///< std::string
    kFloats,     ///< `count` floats in a row: vectors, rotations, colours
    kIntegers,   ///< `count` ints in a row
    kReference,  ///< Ref<T>
    kList,       ///< std::vector<element>
    kMap,        ///< a map from std::string to element
    kRecord,     ///< a plain struct with Fields()
  };

  Shape shape = kOther;
  const std::type_info* type = nullptr;
  std::size_t size = 0;
  std::size_t count = 0;
  const Kind* element = nullptr;

  void* (*make)() = nullptr;  ///< a new value, to be given to `destroy`
  void (*destroy)(void* value) = nullptr;
  void (*copy)(void* to, const void* from) = nullptr;

  std::int64_t (*getInteger)(const void* value) = nullptr;
  void (*setInteger)(void* value, std::int64_t number) = nullptr;
  double (*getNumber)(const void* value) = nullptr;
  void (*setNumber)(void* value, double number) = nullptr;

  /// The class or interface referred to; `setReference` refuses objects of other classes.
  const std::type_info* target = nullptr;
  Handle (*getReference)(const void* value) = nullptr;
  bool (*setReference)(void* value, Tracked* object) = nullptr;

  std::size_t (*listSize)(const void* list) = nullptr;
  void (*listResize)(void* list, std::size_t size) = nullptr;
  void* (*listAt)(void* list, std::size_t index) = nullptr;

  void* (*mapEntry)(void* map, const std::string& key) = nullptr;  ///< made when missing
  void (*mapClear)(void* map) = nullptr;
  std::vector<std::string> (*mapKeys)(const void* map) = nullptr;

  /// Whether a value may hold references, so that a copied tree has to look inside.
  bool holdsReferences = false;

  const std::vector<Field>& Fields() const;  ///< of a record; empty when it was never described
  bool Is(const Kind& other) const { return this == &other || *type == *other.type; }

 private:
  mutable const std::vector<Field>* fields_ = nullptr;
};

template <class T>
const Kind& KindOf();

/// Names of an enumeration's values, as ENUM has listed them.
struct EnumName {
  std::string_view name;
  std::int64_t value;
};
const std::vector<EnumName>& EnumNames(const std::type_info& type);
void EnrolEnum(const std::type_info& type, std::vector<EnumName> names);
void EnrolRecord(const std::type_info& type, std::vector<Field> (*fields)());

namespace detail {

template <class T>
struct RefTarget {};
template <class T>
struct RefTarget<Ref<T>> {
  using Type = T;
};
template <class T>
inline constexpr bool kIsList = false;
template <class T, class A>
inline constexpr bool kIsList<std::vector<T, A>> = !std::is_same_v<T, bool>;
template <class T>
inline constexpr bool kIsMap = false;
template <class T, class C, class A>
inline constexpr bool kIsMap<std::map<std::string, T, C, A>> = true;
template <class T, class H, class E, class A>
inline constexpr bool kIsMap<std::unordered_map<std::string, T, H, E, A>> = true;

template <class T, class... Of>
inline constexpr bool kIsOneOf = (std::is_same_v<T, Of> || ...);

inline Handle HandleIn(const void* reference) { return *static_cast<const Handle*>(reference); }

template <class T>
void SetLife(Kind& kind) {
  if constexpr (std::is_default_constructible_v<T>) kind.make = []() -> void* { return new T(); };
  kind.destroy = [](void* value) { delete static_cast<T*>(value); };
  if constexpr (std::is_copy_assignable_v<T>)
    kind.copy = [](void* to, const void* from) {
      *static_cast<T*>(to) = *static_cast<const T*>(from);
    };
}

template <class T>
Kind MakeKind() {
  Kind kind;
  kind.type = &typeid(T);
  kind.size = sizeof(T);
  if constexpr (requires { typename RefTarget<T>::Type; })
    SetLife<Handle>(kind);  // all that a reference is, whatever it refers to
  else
    SetLife<T>(kind);

  if constexpr (std::is_same_v<T, bool>) {
    kind.shape = Kind::kBool;
  } else if constexpr (std::integral<T> || std::is_enum_v<T>) {
    kind.shape = std::is_enum_v<T> ? Kind::kEnum : Kind::kInteger;
    kind.getInteger = [](const void* value) {
      return static_cast<std::int64_t>(*static_cast<const T*>(value));
    };
    kind.setInteger = [](void* value, std::int64_t number) {
      *static_cast<T*>(value) = static_cast<T>(number);
    };
  } else if constexpr (std::floating_point<T>) {
    kind.shape = Kind::kNumber;
    kind.getNumber = [](const void* value) {
      return static_cast<double>(*static_cast<const T*>(value));
    };
    kind.setNumber = [](void* value, double number) {
      *static_cast<T*>(value) = static_cast<T>(number);
    };
  } else if constexpr (std::is_same_v<T, std::string>) {
    kind.shape = Kind::kText;
  } else if constexpr (kIsOneOf<T, Vector2, Vector3, Vector4, Quaternion, Color>) {
    kind.shape = Kind::kFloats;
    kind.count = sizeof(T) / sizeof(float);
  } else if constexpr (kIsOneOf<T, Vector2Int, Vector3Int>) {
    kind.shape = Kind::kIntegers;
    kind.count = sizeof(T) / sizeof(int);
  } else if constexpr (requires { typename RefTarget<T>::Type; }) {
    using Target = typename RefTarget<T>::Type;
    kind.shape = Kind::kReference;
    kind.holdsReferences = true;
    kind.target = &typeid(Target);
    kind.getReference = &HandleIn;
    kind.setReference = [](void* value, Tracked* object) {
      if (object && !dynamic_cast<Target*>(object)) return false;
      *static_cast<Handle*>(value) = object ? object->Id() : Handle();
      return true;
    };
  } else if constexpr (kIsList<T>) {
    kind.shape = Kind::kList;
    kind.element = &KindOf<typename T::value_type>();
    kind.holdsReferences = kind.element->holdsReferences;
    kind.listSize = [](const void* list) { return static_cast<const T*>(list)->size(); };
    kind.listResize = [](void* list, std::size_t size) { static_cast<T*>(list)->resize(size); };
    kind.listAt = [](void* list, std::size_t index) -> void* {
      return &(*static_cast<T*>(list))[index];
    };
  } else if constexpr (kIsMap<T>) {
    kind.shape = Kind::kMap;
    kind.element = &KindOf<typename T::mapped_type>();
    kind.holdsReferences = kind.element->holdsReferences;
    kind.mapEntry = [](void* map, const std::string& key) -> void* {
      return &(*static_cast<T*>(map))[key];
    };
    kind.mapClear = [](void* map) { static_cast<T*>(map)->clear(); };
    kind.mapKeys = [](const void* map) {
      std::vector<std::string> keys;
      for (const auto& entry : *static_cast<const T*>(map)) keys.push_back(entry.first);
      return keys;
    };
  } else if constexpr (std::is_class_v<T>) {
    kind.shape = Kind::kRecord;  // described by RECORD, or else opaque
    kind.holdsReferences = true;
  }
  return kind;
}

}  // namespace detail

template <class T>
const Kind& KindOf() {
  static const Kind kind = detail::MakeKind<std::remove_cv_t<T>>();
  return kind;
}

}  // namespace engine

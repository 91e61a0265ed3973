#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "engine/base/Tracked.h"

namespace engine {

class Object;
struct Kind;

/// A value that scenes, prefabs, profiles and other data may set.
struct Field {
  std::string_view name;
  const Kind* kind;
  /// The value inside its owner: an Object* for classes, the record itself for records.
  void* (*address)(void* owner);
  bool mustBeFilled = false;  ///< its owner can't do without it
};

/// An operation that can be called by its name.
struct Operation {
  std::string_view name;
  std::vector<const Kind*> parameters;
  const Kind* result;  ///< null when it gives nothing back
  void (*invoke)(Object& self, void* const* arguments, void* result);
  bool isStatic;  ///< works on any `self`
};

/// What is known of a class at run time: everything that looks a class, a field or an operation up
/// by name asks here.
struct TypeInfo {
  std::string_view name;
  const TypeInfo* base = nullptr;
  const std::type_info* type = nullptr;
  Object* (*make)() = nullptr;  ///< null for abstract classes
  std::uint64_t messages = 0;   ///< the engine messages that the class overrides; see Messages.h
  std::vector<Field> fields;    ///< in order of declaration, inherited ones first
  std::vector<Operation>
      operations;              ///< the same; a later one of the same name hides an earlier one
  std::vector<Field> statics;  ///< values of the class itself, for the console; no data sets them
  std::vector<const TypeInfo& (*)()> needs;  ///< components without which it does nothing

  bool IsA(const TypeInfo& other) const;
  const Field* FindField(std::string_view name) const;
  const Operation* FindOperation(std::string_view name) const;

  static const TypeInfo* Find(std::string_view name);
  static std::vector<const TypeInfo*> All();  ///< by name

  static bool Enrol(std::string_view name, const TypeInfo& (*info)());
};

}  // namespace engine

/// Last in the body of a class that derives from Object; DESCRIBE in its .cpp belongs to it.
#define TYPE(T, Base)                                                   \
 public:                                                                \
  using Self = T;                                                       \
  static const ::engine::TypeInfo& Info();                              \
  const ::engine::TypeInfo& Type() const override { return T::Info(); } \
                                                                        \
 private:                                                               \
  using Super = Base;                                                   \
  static const bool described_;

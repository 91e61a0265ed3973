#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Sort.h"
#include "engine/base/Static.h"
#include "halvorn/Engine.h"

namespace engine {
class GameObject;
class Object;
}  // namespace engine

namespace halvorn {

/// What the motion solvers have to tell a developer. Says the same thing only once in a row.
struct MotionDebugLog {
  static inline Static<bool> enabled;

  /// Names the kind of object, and the object itself with its parents if it is part of a scene.
  static void Log(const Object& context, std::string_view message, bool withoutPath = false);
  static void Log(std::string_view context, std::string_view message);

  /// "/hand/arm/robot": the object first, its root last.
  static std::string HierarchyPath(const GameObject& object);

  /// By a number of each, the largest first; equal ones keep their order.
  template <class T, class Number>
  static std::vector<T> SortDescending(std::vector<T> list, Number number) {
    SortByKey(list, [&](const T& element) { return -number(element); });
    return list;
  }
};

}  // namespace halvorn

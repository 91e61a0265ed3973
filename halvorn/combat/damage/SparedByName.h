#pragma once

#include "engine/scene/GameObject.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// What a designer keeps off a thing by its name alone: "Bowl (no push, no mark)".
struct SparedByName {
  /// Neither shots nor blasts move it.
  static bool FromPushes(const GameObject& object) { return Says(object, "no push"); }
  /// Shots leave no hole in it: in water, in cloth, in glass.
  static bool FromMarks(const GameObject& object) { return Says(object, "no mark"); }

 private:
  static bool Says(const GameObject& object, std::string_view words) {
    return object.Name().find(words) != std::string::npos;
  }
};

}  // namespace halvorn

#pragma once

#include <functional>

#include "halvorn/Engine.h"

namespace engine {
class Environment;
class Object;
}  // namespace engine

namespace halvorn {

/// The air of a place, with what others do to it for a while. They may come and go in any order:
/// nobody has to remember what was there before him.
class PlaceAir {
 public:
  using Change = std::function<void(engine::Environment&)>;

  /// What he does to it from now on, in the place of what he did before; none ends that.
  static void Set(const Object& who, Change change);
  /// Lets another air flow in: 0 leaves this one as it is, 1 makes it the other.
  static void Blend(engine::Environment& air, const engine::Environment& other, float part);
};

}  // namespace halvorn

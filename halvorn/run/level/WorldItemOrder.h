#pragma once

#include <vector>

#include "engine/base/Tracked.h"
#include "halvorn/Engine.h"

namespace halvorn {

class WorldItem;

/// In which order world items choose their places when a level is built: those that are pickiest
/// choose first.
struct WorldItemOrder {
  /// Below 0 if `a` comes before `b`, 0 if nothing says which. Missing ones come last.
  static int Compare(const Ref<WorldItem>& a, const Ref<WorldItem>& b);
  /// Whatever Compare leaves open is drawn.
  static void Sort(std::vector<Ref<WorldItem>>& items);
};

}  // namespace halvorn

#pragma once

#include <string>
#include <vector>

#include "halvorn/core/events/GameEvent.h"

namespace halvorn {

/// What the player should know about his saves, in a sentence each. Whoever can show them takes
/// them, at the start and whenever there are more.
struct SaveNotices {
  static inline GameEvent Added;

  /// From any thread. One that still waits isn't added again.
  static void Add(std::string_view sentence);
  /// The oldest first, in the player's language. Main thread.
  static std::vector<std::string> Take();
};

}  // namespace halvorn

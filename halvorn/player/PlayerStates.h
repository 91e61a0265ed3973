#pragma once

#include <string_view>

#include "halvorn/core/Words.h"

namespace halvorn {

/// Named states of the player's parts: each switches the parameter profile of its name. The
/// activities of the event hub are such states too.
struct PlayerState {
  static constexpr std::string_view kDefault = ParameterWords::kDefaultProfile,
                                    kLocked = "Locked",  ///< held in place
      kSliding = "Sliding",                              ///< down a slope
      kOutOfPlay = "OutOfPlay",                          ///< taken out of the level
      kBase = "Base";                                    ///< between runs
};

/// What others can call on the player's root by name.
struct PlayerHandler {
  static constexpr std::string_view kPush = "Push", kShakeHead = "ShakeHead",
                                    kShakeView = "ShakeView";
};

}  // namespace halvorn

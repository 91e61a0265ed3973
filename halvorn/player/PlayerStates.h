#pragma once

#include <string_view>

#include "halvorn/core/Words.h"

namespace halvorn {

/// Named states of the player's parts: each switches the parameter profile of its name. The
/// activities of the event hub are such states too.
struct PlayerState {
  static constexpr std::string_view kDefault = ParameterWords::kDefaultProfile,
                                    kLocked = "Locked",  ///< held in place
      kDashing = "Dashing",
                                    kSliding = "Sliding",  ///< down a slope
      kOutOfPlay = "OutOfPlay",                            ///< taken out of the level
      kBase = "Base",                                      ///< between runs
      kSeated = "Seated",            ///< in the dock, as the eye alone sees it
      kPresented = "Presented",      ///< while something is presented to him
      kBeforeBoard = "BeforeBoard",  ///< while he reads the board
      kFloating = "Floating";        ///< without gravity, for who builds
};

/// What others can call on the player's root by name.
struct PlayerHandler {
  static constexpr std::string_view kPush = "Push", kShakeHead = "ShakeHead",
                                    kShakeView = "ShakeView";
};

}  // namespace halvorn

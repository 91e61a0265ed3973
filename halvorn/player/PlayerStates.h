#pragma once

#include <string_view>

#include "halvorn/core/Words.h"

namespace halvorn {

/// Named states of the player's parts: each switches the parameter profile of its name. The
/// activities of the event hub are such states too.
struct PlayerState {
  static constexpr std::string_view kDefault = ParameterWords::kDefaultProfile;
  static constexpr std::string_view kLocked = "Locked";  ///< held in place
  static constexpr std::string_view kAloft = "Aloft";    ///< as much at home in the air
  static constexpr std::string_view kDashing = "Dashing";
  static constexpr std::string_view kSliding = "Sliding";      ///< down a slope
  static constexpr std::string_view kOutOfPlay = "OutOfPlay";  ///< taken out of the level
  static constexpr std::string_view kBase = "Base";            ///< between runs
  static constexpr std::string_view kSeated = "Seated";  ///< in the dock, as the eye alone sees it
  static constexpr std::string_view kPresented = "Presented";      ///< while he is shown something
  static constexpr std::string_view kBeforeBoard = "BeforeBoard";  ///< while he reads the board
  static constexpr std::string_view kFloating = "Floating";  ///< without gravity, for who builds
};

/// What others can call on the player's root by name. A push is metres per step of 1/60 s: over the
/// floor, 0.1 moves him 2 m and 1 throws him 23.
struct PlayerHandler {
  static constexpr std::string_view kPush = "Push", kShakeHead = "ShakeHead",
                                    kShakeView = "ShakeView";
};

}  // namespace halvorn

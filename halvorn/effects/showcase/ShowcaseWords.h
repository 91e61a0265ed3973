#pragma once

#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

/// Its pages are written for a window so high, and as large in any other.
constexpr float kSheet = 720;

/// What the showcase says, in the player's language.
inline std::string Say(std::string_view words) { return Localizer::Translate(words, "Effects"); }

}  // namespace halvorn

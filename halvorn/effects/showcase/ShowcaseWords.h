#pragma once

#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

/// What the showcase says, in the player's language.
inline std::string Say(std::string_view words) { return Localizer::Translate(words, "Effects"); }

}  // namespace halvorn

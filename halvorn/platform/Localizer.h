#pragma once

#include <string_view>

#include "halvorn/core/GameEvent.h"

namespace halvorn {

/// The language that the game speaks.
struct Localizer {
  static inline GameEvent LanguageChanged;

  static const std::string& CurrentLanguage();
  static void SetLanguage(std::string_view language);
};

}  // namespace halvorn

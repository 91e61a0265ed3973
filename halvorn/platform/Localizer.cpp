/*
 * Passes languages through to the engine's Localization, raising LanguageChanged once the new one
 * is set.
 */
#include "halvorn/platform/Localizer.h"

#include "engine/services/Localization.h"

namespace halvorn {

const std::string& Localizer::CurrentLanguage() { return Localization::CurrentLanguage(); }

void Localizer::SetLanguage(std::string_view language) {
  Localization::SetCurrentLanguage(language);
  LanguageChanged.Raise();
}

}  // namespace halvorn

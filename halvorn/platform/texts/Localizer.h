#pragma once

#include <set>
#include <string>
#include <string_view>

#include "engine/base/Static.h"
#include "halvorn/core/events/GameEvent.h"

namespace engine {
class LanguageSource;
}

namespace halvorn {

/// The language that the game speaks, and its texts in it.
///
/// Whoever writes a text for players writes it in the base language and shows it through Translate.
/// The tables in assets/texts have it, by category, in all others.
struct Localizer {
  static constexpr std::string_view kBaseLanguage = "English";
  static constexpr std::string_view kDefaultCategory = "Menu";
  static constexpr std::string_view kThings = "Things";  ///< what can be met and found

  static inline GameEvent LanguageChanged;
  /// What had no translation, each told once in the log.
  static inline Static<std::set<std::string, std::less<>>> MissingTerms;

  static LanguageSource& Source();
  static const std::string& CurrentLanguage();
  static bool IsNotBaseLanguage() { return CurrentLanguage() != kBaseLanguage; }

  /// The term in the current language; `fallback`, or else the term itself, in the base language
  /// and where there is no translation.
  ///
  /// Spaces, line ends, colons, full stops and question marks at its end are no part of the term
  /// but shown behind the translation. With a fallback that holds only with `keepTrailing`.
  static std::string Translate(std::string_view term, std::string_view category = kDefaultCategory,
                               std::string_view fallback = {}, bool keepTrailing = false);
  /// What a thing is or does; empty without a fallback.
  static std::string DescribeThing(const std::string& name, std::string_view fallback);
  /// False, and an empty text, when there is no translation.
  static bool TryTranslate(std::string_view term, std::string_view category, std::string& text);

  /// An empty name asks for the language of the operating system. Without texts in the language it
  /// becomes the base language.
  static void SetLanguage(std::string_view language);
  /// The next (1) or the previous (-1) of all languages.
  static void CycleLanguage(int step, int attempts = 0);
};

}  // namespace halvorn

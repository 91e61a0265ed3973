#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/Object.h"

namespace engine {

/// How a language writes what is no word. What is empty is as in the language that it falls back
/// to.
struct WritingStyle {
  std::string decimalPoint;
  std::string thousands;  ///< stands between them
  std::string date;       ///< as strftime takes it
};

/// Texts of one language, by category and term: assets/texts. Several files may add to a language.
class TermTable : public Asset {
 public:
  std::string language;  ///< "German"
  std::string code;      ///< "de", as the operating system calls it
  std::string
      fallback;  ///< the language to ask for what is missing here; none for the base language
  WritingStyle style;
  std::map<std::string, std::map<std::string, std::string>> terms;

  void OnLoaded() override;  ///< throws when it names no language

  TYPE(TermTable, Asset)
};

/// Every text of the game in every language. A term is named "Category/Term".
class LanguageSource : public Tracked {
 public:
  static constexpr char kSeparator = '/';

  void Add(const TermTable& table);
  /// Tells the log of languages that are misspelt or lack what only they can say.
  void Check() const;
  /// The base language comes first.
  const std::vector<std::string>& Languages() const { return languages_; }
  std::vector<std::string> Terms() const;

  /// In that language or one that it falls back to.
  std::optional<std::string> Translate(std::string_view term, std::string_view language) const;
  /// Whether that very language has it.
  bool Has(std::string_view term, std::string_view language) const;
  std::string LanguageOfCode(std::string_view code) const;  ///< empty when there is none
  WritingStyle StyleOf(std::string_view language) const;

 private:
  struct Language {
    std::string code, fallback;
    WritingStyle style;
    std::map<std::string, std::string, std::less<>> texts;
  };
  std::vector<std::string> languages_;
  std::map<std::string, Language, std::less<>> byName_;
};

/// The language that the game speaks.
struct Localization {
  static constexpr std::string_view kPreference = "language";  ///< the name of the chosen one

  static LanguageSource& Source();
  static bool IsSupported(std::string_view language);

  /// Remembered from one start to the next; until it is chosen that of the operating system, or
  /// the base language where there are no texts in that.
  static const std::string& CurrentLanguage();
  static void SetCurrentLanguage(std::string_view language);
  /// The operating system's, by name if there are texts in it, else by its code.
  static std::string SystemLanguage();

  // As players read them in the current language.
  static std::string NumberText(double number, int decimals = 0);
  static std::string DateText(std::int64_t secondsSince1970);
};

}  // namespace engine

#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/Object.h"

namespace engine {

/// Texts of one language, by category and term: assets/texts. Several files may add to a language.
class TermTable : public Asset {
 public:
  std::string language;  ///< "German"
  std::string code;      ///< "de", as the operating system calls it
  std::string
      fallback;  ///< the language to ask for what is missing here; none for the base language
  std::map<std::string, std::map<std::string, std::string>> terms;

  TYPE(TermTable, Asset)
};

/// Every text of the game in every language. A term is named "Category/Term".
class LanguageSource : public Tracked {
 public:
  static constexpr char kSeparator = '/';

  void Add(const TermTable& table);
  /// The base language comes first.
  const std::vector<std::string>& Languages() const { return languages_; }
  std::vector<std::string> Terms() const;

  /// In that language or one that it falls back to.
  std::optional<std::string> Translate(std::string_view term, std::string_view language) const;
  std::string LanguageOfCode(std::string_view code) const;  ///< empty when there is none

 private:
  struct Language {
    std::string code, fallback;
    std::map<std::string, std::string, std::less<>> texts;
  };
  std::vector<std::string> languages_;
  std::map<std::string, Language, std::less<>> byName_;
};

/// The language that the game speaks.
struct Localization {
  static LanguageSource& Source();
  static bool IsSupported(std::string_view language);

  /// Remembered from one start to the next; at first the base language.
  static const std::string& CurrentLanguage();
  static void SetCurrentLanguage(std::string_view language);
  /// The operating system's, by name if there are texts in it, else by its code.
  static std::string SystemLanguage();
};

}  // namespace engine

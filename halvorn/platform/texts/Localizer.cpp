/*
 * Finds texts by a key of category and term, and switches the language. Translate falls back to
 * the caller's own text, while TryTranslate reports the failure. CycleLanguage only picks a name
 * and leaves the change to SetLanguage, which stores the language before it raises
 * LanguageChanged, so that listeners who translate again get the new one.
 */
#include "halvorn/platform/texts/Localizer.h"

#include <algorithm>

#include "engine/services/Localization.h"
#include "halvorn/util/TextFormat.h"

namespace halvorn {

constexpr std::string_view kTrailing = "\n\r .:?";
constexpr int kMostAttempts = 100;

static std::string KeyOf(std::string_view category, std::string_view term) {
  return Text(category, LanguageSource::kSeparator, term);
}

LanguageSource& Localizer::Source() { return Localization::Source(); }

const std::string& Localizer::CurrentLanguage() { return Localization::CurrentLanguage(); }

std::string Localizer::Translate(std::string_view term, std::string_view category,
                                 std::string_view fallback, bool keepTrailing) {
  if (TextFormat::IsBlank(term)) return std::string(term);
  std::string_view ending;
  if (keepTrailing || fallback.empty()) {
    // "Play: " becomes "Play" with the ending ": ". A term of nothing but such signs keeps its
    // first, or the key would be empty: "..." is looked up as "." and ends in "..".
    const std::size_t length = std::max<std::size_t>(term.find_last_not_of(kTrailing) + 1, 1);
    ending = term.substr(length);
    term = term.substr(0, length);
    // The fallback may be another text with another ending.
    for (auto letter = ending.rbegin(); letter != ending.rend() && fallback.ends_with(*letter);
         ++letter)
      fallback.remove_suffix(1);
  }
  const std::string own = Text(fallback.empty() ? term : fallback, ending);
  if (!IsNotBaseLanguage()) return own;
  const std::string key = KeyOf(category, term);
  // The set holds terms without category or language, so one that was told once stays quiet in the
  // others, too.
  if (!Source().Has(key, CurrentLanguage()) && MissingTerms->emplace(term).second)
    Log::Info(Text("There is no ", CurrentLanguage(), " text for \"", term, "\" in ", category));
  const auto translation = Source().Translate(key, CurrentLanguage());
  return translation ? Text(*translation, ending) : own;
}

std::string Localizer::DescribeThing(const std::string& name, std::string_view fallback) {
  return fallback.empty() ? "" : Translate(name + "_Description", kThings, fallback);
}

// Takes the term as it is, ending included, and asks the tables in the base language as well.
bool Localizer::TryTranslate(std::string_view term, std::string_view category, std::string& text) {
  const auto translation = Source().Translate(KeyOf(category, term), CurrentLanguage());
  text = translation.value_or("");
  return translation.has_value();
}

void Localizer::SetLanguage(std::string_view language) {
  std::string chosen(language);
  if (chosen.empty()) {
    chosen = Localization::SystemLanguage();
    // A system language without texts gives way silently; one asked for by name is logged as an
    // error.
    if (!Localization::IsSupported(chosen)) chosen = kBaseLanguage;
  } else if (!Localization::IsSupported(chosen)) {
    Log::Error(Text("There are no texts in ", chosen, "; the game speaks ", kBaseLanguage));
    chosen = kBaseLanguage;
  }
  Localization::SetCurrentLanguage(chosen);
  Log::Info(Text("The language is ", chosen));
  LanguageChanged.Raise();
}

void Localizer::CycleLanguage(int step, int attempts) {
  const std::vector<std::string>& all = Source().Languages();
  const auto current = std::find(all.begin(), all.end(), CurrentLanguage());
  if (current == all.end() || attempts > kMostAttempts)
    return Log::Error(Text("There is no language next to ", CurrentLanguage()));
  const auto count = static_cast<std::ptrdiff_t>(all.size());
  std::ptrdiff_t place = current - all.begin();
  // The count ends a search in which no language is supported; SetLanguage then takes the base
  // language.
  do {
    place += step;
    // Past one end it goes on at the other: of three, 1 leads from place 2 to 0, and -1 from 0 to
    // 2.
    place = place >= count ? 0 : place < 0 ? count - 1 : place;
  } while (!Localization::IsSupported(all[place]) && ++attempts < kMostAttempts);
  SetLanguage(all[place]);
}

}  // namespace halvorn

/*
 * Merges the term tables of all files into one LanguageSource and answers from it in the current
 * language. Localization::Source builds it when first asked: it loads the tables, adds each and
 * then has the whole checked. Texts and writing styles are looked up along the chain of fallbacks,
 * from a language to the one it names and so on to the base language. The current language is
 * settled on first use from the preference, the operating system or the base language, and numbers
 * and dates are written in its style.
 */
#include "engine/services/Localization.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <ctime>
#include <memory>
#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Preferences.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Suggestion.h"

namespace engine {

RECORD(WritingStyle, decimalPoint, thousands, date)
DESCRIBE(TermTable, FIELDS(language, code, fallback, style, terms))

namespace {

std::unique_ptr<LanguageSource> source;
Static<std::string> current;  // empty until asked for

// The reset destroys the source, so a reference from Source() must not be kept across it. The next
// call loads the tables anew.
AT_START(Frame::On(Frame::kReset, [] { source = nullptr; }));
AT_START(Resources::Keep<TermTable>("texts", "texts"));

// Add and StyleOf go through the parts of a style by this list. A new field of WritingStyle has to
// be entered here too, or it is neither merged nor inherited.
constexpr std::string WritingStyle::*kStyleParts[] = {
    &WritingStyle::decimalPoint, &WritingStyle::thousands, &WritingStyle::date};

}  // namespace

void TermTable::OnLoaded() {
  if (language.empty()) throw std::runtime_error("It doesn't say which \"language\" it is for");
}

// Tables of the same language are laid over each other: what a later one leaves empty keeps its
// earlier value, and what it fills in replaces it.
void LanguageSource::Add(const TermTable& table) {
  const auto [place, isNew] = byName_.try_emplace(table.language);
  Language& language = place->second;
  if (isNew) languages_.push_back(table.language);
  if (!table.code.empty()) language.code = table.code;
  if (!table.fallback.empty()) language.fallback = table.fallback;
  for (const auto part : kStyleParts)
    if (!(table.style.*part).empty()) language.style.*part = table.style.*part;
  for (const auto& [category, terms] : table.terms)
    for (const auto& [term, text] : terms) {
      std::string& known = language.texts[Text(category, kSeparator, term)];
      // Two files that agree are no fault. Where they differ the log hears of it, and the later
      // text still wins.
      if (!known.empty() && known != text)
        Resources::TellFault(
            table, term, Text("Another file has \"", known, "\" for \"", term, "\" in ", category));
      known = text;
    }
  // Puts languages without a fallback in front, which makes the first one the base language. It is
  // done after each table, as a later file may bring the fallback: German with the fallback
  // English, then English, become English, German. Otherwise the order of arrival stays.
  std::stable_partition(languages_.begin(), languages_.end(), [&](const std::string& name) {
    return byName_.find(name)->second.fallback.empty();
  });
}

/// The first place of a translation, such as {2}, that its term doesn't have: it would be shown as
/// it is written. Where the term only names a text, nobody knows.
static std::string StrayPlace(const std::string& term, const std::string& text) {
  if (term.find('{') == term.npos) return {};
  // Looks at places of one digit, {0} to {9}. For the term "{0} of {1}" a translation with {2}
  // gives "{2}".
  for (char number = '0'; number <= '9'; ++number) {
    const std::string place = Text('{', number, '}');
    if (text.find(place) != text.npos && term.find(place) == term.npos) return place;
  }
  return {};
}

// Needs all tables to be added, since a fallback may be defined in any of them. A language gets
// just the first of the three complaints that fits it.
void LanguageSource::Check() const {
  // The name itself is left out, or the closest suggestion for it would be that very name.
  const auto others = [&](const std::string& name) {
    std::vector<std::string> names = languages_;
    std::erase(names, name);
    return names;
  };
  for (const auto& [name, language] : byName_)
    if (language.code.empty())
      Log::Error(Text("No file in assets/texts gives the \"code\" of the language \"", name, '"',
                      Suggestion(name, others(name))));
    else if (!language.fallback.empty() && !byName_.contains(language.fallback))
      Log::Error(Text(name, " falls back to \"", language.fallback, "\", which is no language",
                      Suggestion(language.fallback, others(name))));
    else if (language.fallback.empty() && name != languages_.front())
      Log::Error(Text(name, " needs a \"fallback\", or ", languages_.front(), " does"));
  for (const auto& [name, language] : byName_)
    for (const auto& [term, text] : language.texts)
      if (const std::string place = StrayPlace(term, text); !place.empty())
        Log::Error(Text("Nothing comes into the place ", place, " of the ", name, " text \"", text,
                        "\": \"", term, "\" has none"));
}

std::vector<std::string> LanguageSource::Terms() const {
  std::vector<std::string> terms;
  for (const auto& [name, language] : byName_)
    for (const auto& [term, text] : language.texts) terms.push_back(term);
  // Languages share most of their terms, and unique drops equal ones only where they are
  // neighbours, so sorting comes first.
  std::sort(terms.begin(), terms.end());
  terms.erase(std::unique(terms.begin(), terms.end()), terms.end());
  return terms;
}

std::optional<std::string> LanguageSource::Translate(std::string_view term,
                                                     std::string_view language) const {
  // As many steps as there are languages: two may fall back to each other by mistake.
  for (std::size_t step = 0; step < languages_.size(); ++step) {
    const auto found = byName_.find(language);
    if (found == byName_.end()) return {};
    const auto text = found->second.texts.find(term);
    if (text != found->second.texts.end()) return text->second;
    // A term that German lacks is looked up next in the language that German names. The base
    // language names none, so the search ends there with nothing found.
    language = found->second.fallback;
  }
  return {};
}

bool LanguageSource::Has(std::string_view term, std::string_view language) const {
  const auto found = byName_.find(language);
  return found != byName_.end() && found->second.texts.contains(term);
}

WritingStyle LanguageSource::StyleOf(std::string_view language) const {
  WritingStyle style;
  for (std::size_t step = 0; step < languages_.size(); ++step) {
    const auto found = byName_.find(language);
    if (found == byName_.end()) break;
    // A part that is already filled stays, so the nearest language in the chain decides: one that
    // gives only a date takes its decimal point from its fallback.
    for (const auto part : kStyleParts)
      if ((style.*part).empty()) style.*part = found->second.style.*part;
    language = found->second.fallback;
  }
  return style;
}

std::string LanguageSource::LanguageOfCode(std::string_view code) const {
  // Goes by the names in alphabetical order, so of two languages with the same code the first by
  // name is taken.
  for (const auto& [name, language] : byName_)
    if (language.code == code) return name;
  return {};
}

LanguageSource& Localization::Source() {
  if (source) return *source;
  source = std::make_unique<LanguageSource>();
  const std::vector<Ref<TermTable>> tables = Resources::LoadAll<TermTable>();
  for (const TermTable& table : Alive(tables)) source->Add(table);
  source->Check();
  if (tables.empty()) Log::Error("There are no texts to translate with");
  return *source;
}

bool Localization::IsSupported(std::string_view language) {
  const std::vector<std::string>& all = Source().Languages();
  return std::find(all.begin(), all.end(), language) != all.end();
}

// A stored language counts if there are texts in it, or if there are no texts at all to check it
// against. Otherwise the system's is tried, and if that has no texts either, the base language.
// With a system in "fr" and texts in English and German only, English as the base language is the
// result. What is found this way isn't written to the preferences.
const std::string& Localization::CurrentLanguage() {
  if (!current->empty()) return *current;
  const std::string stored = Preferences::GetString(kPreference);
  const std::vector<std::string>& all = Source().Languages();
  current = IsSupported(stored) || all.empty() ? stored : SystemLanguage();
  if (!IsSupported(*current) && !all.empty()) current = all.front();
  return *current;
}

// The name counts at once as it is given. One that was stored is compared with the texts when
// CurrentLanguage first reads it.
void Localization::SetCurrentLanguage(std::string_view language) {
  current = std::string(language);
  Preferences::SetString(kPreference, language);
}

std::string Localization::SystemLanguage() {
  std::string code;
  // The order is that of POSIX, where LC_ALL overrides the others and LANG comes last. A variable
  // that is set but empty counts as not set.
  for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
    const char* value = std::getenv(variable);
    if (!value || !*value) continue;
    code = value;  // "de_DE.UTF-8"
    break;
  }
  // "de_DE.UTF-8" becomes "de". Without any of these signs find_first_of gives npos, and the
  // smaller size keeps the code whole.
  code.resize(std::min(code.find_first_of("_.@"), code.size()));
  const std::string language = Source().LanguageOfCode(code);
  return language.empty() ? code : language;
}

std::string Localization::NumberText(double number, int decimals) {
  const WritingStyle style = Source().StyleOf(CurrentLanguage());
  // The largest double has 309 digits before the point, which leaves room for a sign, the point
  // and 89 decimals.
  char digits[400];
  const auto end =
      std::to_chars(digits, std::end(digits), number, std::chars_format::fixed, decimals).ptr;
  std::string text(digits, end);
  const std::size_t point = std::min(text.find('.'), text.size());
  if (point < text.size()) text.replace(point, 1, style.decimalPoint);
  // Skips the minus sign, so that it isn't counted as a digit and no separator comes right after
  // it.
  const std::size_t first = number < 0 ? 1 : 0;
  if (point - first <= 4) return text;  // 1250 is read at a glance
  // Goes from right to left, so that what is inserted doesn't shift the places still to come. In
  // 1234567.5 the point is at 7: separators go in at 4 and at 1, giving 1,234,567.5 with a comma
  // as the separator. In -123456 it stops after one, as 4 isn't beyond first + 3.
  for (std::size_t at = point; at > first + 3;) text.insert(at -= 3, style.thousands);
  return text;
}

std::string Localization::DateText(std::int64_t secondsSince1970) {
  const std::time_t time = secondsSince1970;
  std::tm local{};
  localtime_r(&time, &local);
  char text[64];
  // strftime tells how many characters it wrote, and the string takes just those. A date that
  // doesn't fit into the 64 bytes gives an empty text.
  return {text, std::strftime(text, sizeof text, Source().StyleOf(CurrentLanguage()).date.c_str(),
                              &local)};
}

}  // namespace engine

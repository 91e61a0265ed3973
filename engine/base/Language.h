// Texts as people write them: UTF-8 with letters beyond a to z, and words with places for others.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "engine/base/Text.h"

namespace engine {

/// Takes one character off the front; what is no UTF-8 reads as U+FFFD.
char32_t TakeCharacter(std::string_view& utf8);
void AppendCharacter(std::string& utf8, char32_t character);

// Latin, Greek and Cyrillic letters; others stay as they are. "Größe" becomes "GRÖSSE".
std::string ToUpper(std::string_view utf8);
std::string ToLower(std::string_view utf8);

/// Below 0 when the first one comes earlier in a dictionary: "apfel", "Äther", "Zorn". Case and
/// accents count only between words that are the same otherwise.
int CompareWords(std::string_view a, std::string_view b);

std::string FillPlaces(std::string_view pattern, std::span<const std::string> parts);

/// Puts what follows into the numbered places of a text: Format("{0} of {1}", 3, 7). Translations
/// may use them in another order, twice or not at all; places that nothing is given for stay.
template <class... Parts>
std::string Format(std::string_view pattern, const Parts&... parts) {
  const std::string texts[] = {Text(parts)..., {}};  // one more: there may be none
  return FillPlaces(pattern, {texts, sizeof...(Parts)});
}

}  // namespace engine

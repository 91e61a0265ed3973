/*
 * Turns numbers into text with std::to_chars, compares text without regard to case and shortens
 * the names of types.
 */
#include "engine/base/Text.h"

#include <cxxabi.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>

namespace engine {
namespace {

template <class Number, class... Format>
void AppendNumber(std::string& text, Number number, Format... format) {
  // Enough for the longest case, a small double in fixed form with all its digits.
  char digits[64];
  const auto end = std::to_chars(digits, digits + sizeof digits, number, format...).ptr;
  text.append(digits, end);
}

/// 100000 and 0.0001 would be shorter as 1e+05 and 1e-04, but nobody writes them so.
template <class Number>
void AppendReal(std::string& text, Number number) {
  const Number size = std::abs(number);
  // Zero, infinity and NaN fail this test and take the general form, as do very large and very
  // small numbers.
  if (size > Number(1e-5) && size < Number(1e7))
    AppendNumber(text, number, std::chars_format::fixed);
  else
    AppendNumber(text, number);
}

}  // namespace

void AppendText(std::string& text, std::string_view part) { text += part; }
void AppendText(std::string& text, char part) { text += part; }
void AppendText(std::string& text, double part) { AppendReal(text, part); }
void AppendText(std::string& text, float part) { AppendReal(text, part); }
void AppendText(std::string& text, long long part) { AppendNumber(text, part); }
void AppendText(std::string& text, unsigned long long part) { AppendNumber(text, part); }

bool IsSameIgnoringCase(char a, char b) {
  auto lower = [](char letter) {
    // Only A to Z change; bytes of letters beyond ASCII have to match exactly.
    return letter >= 'A' && letter <= 'Z' ? letter - 'A' + 'a' : letter;
  };
  return lower(a) == lower(b);
}

bool IsSameIgnoringCase(std::string_view a, std::string_view b) {
  return std::ranges::equal(a, b, [](char x, char y) { return IsSameIgnoringCase(x, y); });
}

std::string TypeName(const std::type_info& type) {
  int status = 0;
  // The result comes from malloc, hence the free below; it is null on failure, and then the raw
  // name serves.
  char* full = abi::__cxa_demangle(type.name(), nullptr, nullptr, &status);
  std::string name = full ? full : type.name();
  std::free(full);
  // Template arguments may hold colons too, so the search goes back from the first '<':
  // "engine::Ref<engine::Bell>" becomes "Ref<engine::Bell>". Without one, it covers the whole
  // name.
  const std::size_t arguments = name.find('<');
  const std::size_t colon = name.rfind(':', arguments);
  return colon == name.npos ? name : name.substr(colon + 1);
}

}  // namespace engine

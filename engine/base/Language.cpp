/*
 * Handles UTF-8 text: changing case, ordering words and filling numbered places in a pattern. Case
 * and order work letter by letter: TakeCharacter cuts one code point off the front of a view, a
 * table or rule maps it, and AppendCharacter writes it back where text is wanted. Ordering goes
 * through Lower and then a table of plain letters. FillPlaces works on bytes alone, as braces and
 * digits are ASCII.
 */
#include "engine/base/Language.h"

#include <algorithm>
#include <charconv>

namespace engine {

// `text` must not be empty. At least one byte is removed even when the input is malformed, so
// loops over it end; malformed input gives U+FFFD.
char32_t TakeCharacter(std::string_view& text) {
  const auto first = static_cast<unsigned char>(text[0]);
  // The top bits of the first byte tell how many follow, and the mask keeps its payload. For 0xc3
  // 0xa9 one follows: 0xc3 & 0x1f is 3, and 3 << 6 | 0x29 is 0xe9.
  const int more = first < 0x80 ? 0 : first >> 5 == 6 ? 1 : first >> 4 == 14 ? 2 : 3;
  char32_t code = more == 0 ? first : first & (0x3f >> more);
  text.remove_prefix(1);
  // Bytes 0x80 to 0xbf can't begin a character, 0xc0 and 0xc1 would only spell ASCII the long way,
  // and those above 0xf4 lie beyond Unicode.
  if (first >= 0x80 && (first < 0xc2 || first > 0xf4)) return 0xfffd;
  for (int i = 0; i < more; ++i) {
    // The offending byte stays in `text` and is read next as a start of its own.
    if (text.empty() || (static_cast<unsigned char>(text[0]) & 0xc0) != 0x80) return 0xfffd;
    code = code << 6 | (static_cast<unsigned char>(text[0]) & 0x3f);
    text.remove_prefix(1);
  }
  return code;
}

void AppendCharacter(std::string& text, char32_t code) {
  const auto add = [&](char32_t byte) { text += static_cast<char>(byte); };
  if (code < 0x80) return add(code);
  if (code < 0x800) {
    add(0xc0 | code >> 6);
  } else if (code < 0x10000) {
    add(0xe0 | code >> 12);
    add(0x80 | (code >> 6 & 0x3f));
  } else {
    add(0xf0 | code >> 18);
    add(0x80 | (code >> 12 & 0x3f));
    add(0x80 | (code >> 6 & 0x3f));
  }
  // The last six bits, shared by all the longer forms. 0xe9 becomes 0xc3 above and 0xa9 here.
  add(0x80 | (code & 0x3f));
}

// ---- Upper and lower case ----------------------------------------------------------------------

namespace {

/// Capitals and, a fixed way behind them, their small letters. A way of 1: they take turns.
struct Alphabet {
  char32_t first, last;
  char32_t way;
};
// Ranges break off where the distance changes or a code has no partner, as at 0xd7, the
// multiplication sign. A range with way 1 must begin with a capital, since turns are counted from
// `first`: 0x139 is a capital although it is odd.
constexpr Alphabet kAlphabets[] = {
    {'A', 'Z', 32},      {0xc0, 0xd6, 32},   {0xd8, 0xde, 32},   {0x100, 0x12f, 1},
    {0x132, 0x137, 1},   {0x139, 0x148, 1},  {0x14a, 0x177, 1},  {0x179, 0x17e, 1},
    {0x386, 0x386, 38},  {0x388, 0x38a, 37}, {0x38c, 0x38c, 64}, {0x38e, 0x38f, 63},
    {0x391, 0x3a1, 32},  {0x3a3, 0x3ab, 32}, {0x400, 0x40f, 80}, {0x410, 0x42f, 32},
    {0x460, 0x481, 1},   {0x48a, 0x4bf, 1},  {0x4d0, 0x52f, 1},  {0x1e00, 0x1e95, 1},
    {0x1ea0, 0x1eff, 1},
};
// Letters that fit no range. Both small sigmas share one capital, so lowering it gives 0x3c3 and
// never the form for word ends.
constexpr char32_t kSharpS = 0xdf, kLastSigma = 0x3c2, kSigma = 0x3a3, kYWithDots = 0xff;

char32_t Upper(char32_t letter) {
  if (letter == kLastSigma) return kSigma;
  if (letter == kYWithDots) return 0x178;
  for (const Alphabet& it : kAlphabets) {
    if (it.way == 1) {
      if (letter > it.first && letter <= it.last && (letter - it.first) % 2 == 1) return letter - 1;
    } else if (letter >= it.first + it.way && letter <= it.last + it.way) {
      return letter - it.way;
    }
  }
  return letter;
}

char32_t Lower(char32_t letter) {
  if (letter == 0x178) return kYWithDots;
  for (const Alphabet& it : kAlphabets) {
    if (letter < it.first || letter > it.last) continue;
    return it.way == 1 ? letter + ((letter - it.first) % 2 == 0) : letter + it.way;
  }
  return letter;
}

}  // namespace

std::string ToUpper(std::string_view text) {
  std::string result;
  while (!text.empty()) {
    const char32_t letter = TakeCharacter(text);
    // One letter becomes two, and ToLower can't undo it.
    if (letter == kSharpS)
      result += "SS";
    else
      AppendCharacter(result, Upper(letter));
  }
  return result;
}

std::string ToLower(std::string_view text) {
  std::string result;
  while (!text.empty()) AppendCharacter(result, Lower(TakeCharacter(text)));
  return result;
}

// ---- Order -------------------------------------------------------------------------------------

namespace {

/// What a dictionary reads for the letters from U+00DF to U+017F.
constexpr std::string_view kPlain =
    "saaaaaaaceeeeiiiidnooooo/ouuuuytyaaaaaaccccccccddddeeeeeeeeeegggggggghhhhiiiiiiiiiiiijjkkk"
    "llllllllllnnnnnnnnnoooooooorrrrrrssssssssttttttuuuuuuuuuuuuwwyyyzzzzzzs";
// Plain indexes by code, so a letter too few or too many would shift those after it.
static_assert(kPlain.size() == 0x180 - 0xdf);

char32_t Plain(char32_t letter) {
  // Lowering first lets capitals share the small letters' entries: 0xc9 becomes 0xe9, entry 10,
  // which is 'e'.
  letter = Lower(letter);
  return letter >= 0xdf && letter < 0x180 ? kPlain[letter - 0xdf] : letter;
}

/// Below 0 when the first one comes earlier by what `read` makes of each letter.
int Compare(std::string_view a, std::string_view b, char32_t (*read)(char32_t)) {
  while (!a.empty() && !b.empty()) {
    const char32_t left = read(TakeCharacter(a)), right = read(TakeCharacter(b));
    if (left != right) return left < right ? -1 : 1;
  }
  // When one text begins with the other, the shorter comes first: "ab" against "abc" gives 0 - 1.
  return static_cast<int>(!a.empty()) - static_cast<int>(!b.empty());
}

}  // namespace

int CompareWords(std::string_view a, std::string_view b) {
  if (const int order = Compare(a, b, &Plain)) return order;
  // Words that differ only in case or accents tie above. Comparing bytes settles them, so only
  // identical texts give 0 and a sort has one outcome.
  return a.compare(b);
}

// ---- Places ------------------------------------------------------------------------------------

std::string FillPlaces(std::string_view pattern, std::span<const std::string> parts) {
  std::string text;
  while (!pattern.empty()) {
    const std::size_t open = std::min(pattern.find('{'), pattern.size());
    text += pattern.substr(0, open);
    pattern.remove_prefix(open);
    const std::size_t close = pattern.find('}');
    // parts.size() stands for "no place here". from_chars leaves it alone for "{}" and for numbers
    // too large; "{1x}" stops before the brace and is reset.
    std::size_t place = parts.size();
    if (close != pattern.npos) {
      const char* end = pattern.data() + close;
      if (std::from_chars(pattern.data() + 1, end, place).ptr != end) place = parts.size();
    }
    if (place < parts.size()) {
      // Goes straight to the result, so braces inside a part are not filled in turn.
      text += parts[place];
      pattern.remove_prefix(close + 1);
    } else if (!pattern.empty()) {
      // Only the brace is copied and the search resumes right behind it: in "{a{0}" the place is
      // still filled.
      text += pattern[0];
      pattern.remove_prefix(1);
    }
  }
  return text;
}

}  // namespace engine

#include "engine/ui/TextLayout.h"

#include <algorithm>
#include <charconv>
#include <string>

#include "engine/base/Language.h"
#include "engine/ui/Font.h"

namespace engine {

namespace {

/// Looks of the text from here on; a tag that closes goes back to those before it opened.
struct Look {
  std::string_view tag;
  float size;
  bool bold = false, italic = false;
  std::optional<Color> color;
};

class Reader {
 public:
  Reader(std::string_view text, const TextOptions& options) : text_(text), options_(options) {
    looks_.push_back({{}, options.fontSize, options.bold, false, {}});
  }

  std::vector<TextLayout::Character> Read() {
    std::vector<TextLayout::Character> characters;
    while (!text_.empty()) {
      if (options_.richText && text_[0] == '<' && TakeTag()) continue;
      const char32_t code = TakeCharacter(text_);
      const Look& look = looks_.back();
      if (code != '\r')
        characters.push_back({code, {}, look.size, look.bold, look.italic, look.color});
    }
    return characters;
  }

 private:
  /// False when it is no tag after all.
  bool TakeTag() {
    const std::size_t end = text_.find('>');
    if (end == text_.npos) return false;
    std::string_view tag = text_.substr(1, end - 1);
    if (tag.starts_with('/')) {
      if (looks_.size() < 2 || looks_.back().tag != tag.substr(1)) return false;
      looks_.pop_back();
    } else {
      const std::size_t equals = tag.find('=');
      Look look = looks_.back();
      look.tag = tag.substr(0, equals);
      if (!Apply(look, equals == tag.npos ? std::string_view() : tag.substr(equals + 1)))
        return false;
      looks_.push_back(look);
    }
    text_.remove_prefix(end + 1);
    return true;
  }

  bool Apply(Look& look, std::string_view value) const {
    if (look.tag == "b") return look.bold = true;
    if (look.tag == "i") return look.italic = true;
    if (look.tag == "color") {
      Color color;
      if (!Color::TryParse(std::string(value).c_str(), color)) return false;
      look.color = color;
      return true;
    }
    if (look.tag != "size") return false;
    float size = 0;
    const auto [rest, error] = std::from_chars(value.data(), value.data() + value.size(), size);
    if (error != std::errc() || size <= 0) return false;
    const bool percent = rest != value.data() + value.size() && *rest == '%';
    look.size = percent ? options_.fontSize * size / 100 : size;
    return true;
  }

  std::string_view text_;
  const TextOptions& options_;
  std::vector<Look> looks_;
};

bool IsBlank(char32_t code) { return code == ' ' || code == '\t' || code == 0x3000; }
/// Lines may end behind it: blanks, hyphens, and scripts that don't put blanks between words.
bool MayEndLine(char32_t code) {
  return IsBlank(code) || code == '-' || (code >= 0x2e80 && code < 0xd7b0);
}

/// How wide the last word of a paragraph is, which begins there; infinite if more words follow.
float LastWordWidth(const std::vector<TextLayout::Character>& characters, int first,
                    const Font& font) {
  float width = 0;
  for (auto next = characters.begin() + first; next != characters.end(); ++next) {
    if (next->code == '\n') break;
    if (MayEndLine(next->code)) return Mathf::kInfinity;
    width += font.Advance(next->code, next->bold) * next->size;
  }
  return width;
}

struct FilledLine {
  int end;      ///< behind its last character
  float width;  ///< without blanks at its end
  float pen;    ///< where the next character would stand
  bool isFull;  ///< else it ends with the text or a line break
};

/// As many characters as fit, or up to the last place where the line may end.
FilledLine FillLine(std::vector<TextLayout::Character>& characters, int first, const Font& font,
                    float width) {
  constexpr float kSlack = 0.01f;  // a rectangle of the preferred width must hold its text
  constexpr float kLonely = 0.3f;  // of that width
  const int count = static_cast<int>(characters.size());
  FilledLine line{first, 0, 0, false};
  int lastBreak = first, breakBefore = first;
  float widthAtBreak = 0, widthBefore = 0;
  for (; line.end < count && characters[line.end].code != '\n'; ++line.end) {
    TextLayout::Character& next = characters[line.end];
    if (line.end > first)
      line.pen += font.Kerning(characters[line.end - 1].code, next.code, next.bold) * next.size;
    const float advance = font.Advance(next.code, next.bold) * next.size;
    if (!IsBlank(next.code) && line.end > first && line.pen + advance > width + kSlack) {
      line.isFull = true;
      break;
    }
    next.pen.x = line.pen;
    line.pen += advance;
    if (!IsBlank(next.code)) line.width = line.pen;
    if (!MayEndLine(next.code)) continue;
    if (widthAtBreak < line.width) {  // another word, not one more blank
      breakBefore = lastBreak;
      widthBefore = widthAtBreak;
    }
    lastBreak = line.end + 1;
    widthAtBreak = line.width;
  }
  if (!line.isFull || lastBreak == first) return line;
  // A short last word isn't left alone: the one before it comes along.
  const float rest = LastWordWidth(characters, lastBreak, font);
  const bool takesCompany = rest < width * kLonely && widthBefore > width * kLonely &&
                            widthAtBreak - widthBefore + rest < width;
  line.end = takesCompany ? breakBefore : lastBreak;
  line.width = takesCompany ? widthBefore : widthAtBreak;
  return line;
}

}  // namespace

TextLayout LayOutText(std::string_view utf8, const Font& font, const TextOptions& options,
                      float width) {
  TextLayout layout;
  layout.characters = Reader(utf8, options).Read();
  auto& characters = layout.characters;
  const int count = static_cast<int>(characters.size());

  float top = 0;
  for (int first = 0; first <= count;) {
    const FilledLine line = FillLine(characters, first, font, width);
    float size = line.end > first ? 0 : options.fontSize;
    for (int i = first; i < line.end; ++i) size = std::max(size, characters[i].size);
    const float height = size * font.LineHeight();
    const float baseLine = top - size * font.Ascent();
    for (int i = first; i < line.end; ++i) characters[i].pen.y = baseLine;
    layout.lines.push_back({first, line.end, line.width});
    layout.size.x = std::max(layout.size.x, line.width);
    layout.size.y = height - top;
    top -= height * options.lineSpacing;

    first = line.end;
    if (line.isFull) continue;
    if (first == count) break;
    characters[first].pen = {line.pen, baseLine};  // a line break stands on the line it ends
    ++first;
  }
  return layout;
}

}  // namespace engine

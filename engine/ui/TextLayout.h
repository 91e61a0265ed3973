#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Vector.h"

namespace engine {

class Font;

/// A text broken into lines. Positions are relative to the upper left corner, y upwards.
struct TextLayout {
  struct Character {
    char32_t code;
    Vector2 pen;  ///< on the base line
    float size;
    bool bold, italic;
    std::optional<Color> color;  ///< of a tag
  };
  struct Line {
    int first, end;  ///< characters
    float width;     ///< without blanks at its end
  };
  std::vector<Character> characters;  ///< without tags
  std::vector<Line> lines;
  Vector2 size;
};

struct TextOptions {
  float fontSize = 24;
  float lineSpacing = 1;
  bool richText = true;
  bool bold = false;
};

/// Breaks lines that are wider than `width`: between words, within a word only when it has to.
TextLayout LayOutText(std::string_view utf8, const Font& font, const TextOptions& style,
                      float width);

}  // namespace engine

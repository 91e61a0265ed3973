#pragma once

#include <memory>
#include <string>

#include "engine/ui/Graphic.h"

namespace engine {

class Font;
struct TextLayout;

/// Where a text stands in its rectangle.
enum class TextAnchor {
  UpperLeft,
  UpperCenter,
  UpperRight,
  MiddleLeft,
  MiddleCenter,
  MiddleRight,
  LowerLeft,
  LowerCenter,
  LowerRight
};

/// A text on a canvas. It may hold <b>, <i>, <color=#FF8800>, <size=30> or <size=80%>, each closed
/// by </b> and so on.
class Label : public Graphic {
 public:
  std::string text;
  Ref<Font> font;         ///< none for assets/shared/Default.font
  float fontSize = 24;    ///< canvas units
  float lineSpacing = 1;  ///< times the font's own
  TextAnchor alignment = TextAnchor::UpperLeft;
  bool wrap = true;      ///< breaks lines that are wider than the rectangle
  bool shrink = false;   ///< where it doesn't break them, makes their letters smaller
  bool richText = true;  ///< off: tags are shown as they stand
  static constexpr int kWholeText = 99999;
  int maxVisibleCharacters = kWholeText;  ///< the others are left out, but keep their place

  /// Without the tags.
  int CharacterCount() const;
  /// Width without line breaks of its own, height at its present width.
  Vector2 PreferredSize() const override;

  void Draw(Sheet& sheet) const override;

  Label();
  ~Label() override;

 private:
  const TextLayout& Layout(float width) const;

  struct Cache;
  std::unique_ptr<Cache> cache_;

  TYPE(Label, Graphic)
};

}  // namespace engine

/*
 * Lays out a text and draws it on a canvas, keeping both results so that an unchanged label costs
 * little more than comparisons. Layout holds one layout without breaks and one fitted to a width,
 * and renews them when what they came from changes. Draw asks it for the layout, builds the
 * letters again only if their look differs from the last, and adds the kept patches to the sheet.
 */
#include "engine/ui/Label.h"

#include <cmath>
#include <optional>

#include "engine/scene/Describe.h"
#include "engine/ui/Font.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/Sheet.h"
#include "engine/ui/TextLayout.h"

namespace engine {

ENUM(TextAnchor, UpperLeft, UpperCenter, UpperRight, MiddleLeft, MiddleCenter, MiddleRight,
     LowerLeft, LowerCenter, LowerRight)
DESCRIBE(Label,
         FIELDS(text, font, fontSize, lineSpacing, alignment, wrap, shrink, richText,
                maxVisibleCharacters),
         NEEDS(RectTransform))

/// The layouts of what the text was when they were last asked for.
struct Label::Cache {
  std::string text;
  Ref<Font> font;
  float fontSize = 0, lineSpacing = 0;
  bool richText = false;

  TextLayout natural;  ///< without breaks of its own
  TextLayout wrapped;  ///< or shrunk
  float wrappedWidth = -1;

  /// What the letters that were drawn last depend on, beside the layout.
  struct Look {
    Rect place;
    TextAnchor alignment;
    Color color;
    int visibleCharacters;
    float scale;
    bool isUpright, wrap;
    Vector2 withinPixel;
    bool operator==(const Look&) const = default;
  };
  std::optional<Look> look;
  std::vector<Sheet::Patch> letters;
};

Label::Label() : cache_(std::make_unique<Cache>()) {}
Label::~Label() = default;

// The result lies in the cache, so a reference to it is good only until a later call lays the text
// out anew.
const TextLayout& Label::Layout(float width) const {
  Cache& cache = *cache_;
  const Ref<Font> used = font ? font : Font::Default();
  TextOptions options{fontSize, lineSpacing, richText, false};
  if (cache.text != text || cache.font != used || cache.fontSize != fontSize ||
      cache.lineSpacing != lineSpacing || cache.richText != richText) {
    // This empties the look and the letters too. Look knows nothing of text or font, so without
    // that Draw would go on showing the old letters.
    cache = {text, used, fontSize, lineSpacing, richText, {}, {}, -1, {}, {}};
    cache.natural = LayOutText(text, *used, options, Mathf::kInfinity);
  }
  // A text that fits needs no second layout.
  if ((!wrap && !shrink) || cache.natural.size.x <= width) return cache.natural;
  if (cache.wrappedWidth != width) {
    cache.wrappedWidth = width;
    // Shrinking scales the letters by the missing width: a text 300 wide at size 24 gets size 16
    // in a width of 200. It is then laid out without a limit, so that rounding can't break a line.
    if (!wrap) options.fontSize *= width / cache.natural.size.x;
    cache.wrapped = LayOutText(text, *used, options, wrap ? width : Mathf::kInfinity);
  }
  return cache.wrapped;
}

int Label::CharacterCount() const {
  return static_cast<int>(Layout(Mathf::kInfinity).characters.size());
}

Vector2 Label::PreferredSize() const {
  const Ref<RectTransform> rectangle = RectTransform::Of(*this);
  const float width = rectangle ? rectangle->Width() : Mathf::kInfinity;
  // The height depends on the present width, so the width has to be settled before the height is
  // asked for.
  return {Layout(Mathf::kInfinity).size.x, Layout(width).size.y};
}

void Label::Draw(Sheet& sheet) const {
  const Ref<RectTransform> rectangle = RectTransform::Of(*this);
  if (!rectangle || text.empty() || maxVisibleCharacters <= 0) return;
  const TextLayout& layout = Layout(rectangle->Width());
  Vector2 withinPixel;
  // Only the fraction counts, 0.25 for an origin at 10.25: a label that moves by whole pixels
  // keeps its letters.
  if (sheet.isUpright)
    withinPixel = {sheet.origin.x - std::floor(sheet.origin.x),
                   sheet.origin.y - std::floor(sheet.origin.y)};
  const Cache::Look look{rectangle->GetRect(), alignment,       color, maxVisibleCharacters,
                         sheet.scale,          sheet.isUpright, wrap,  withinPixel};
  if (cache_->look != look) {
    cache_->look = look;
    // Built with the fraction alone as its origin, so that the patches can be used again wherever
    // the sheet's origin goes.
    Sheet letters{{}, sheet.scale, sheet.isUpright, withinPixel};
    letters.AddText(layout, *cache_->font, look.place, alignment, color, maxVisibleCharacters);
    cache_->letters = std::move(letters.patches);
  }
  for (const Sheet::Patch& patch : cache_->letters) sheet.Add(patch);
}

}  // namespace engine

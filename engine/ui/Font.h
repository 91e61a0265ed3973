#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/Shapes.h"
#include "engine/scene/Object.h"

namespace engine {

class Texture;

/// A picture of a character, in pixels.
struct Glyph {
  Ref<Texture> texture;  ///< none for blanks
  Rect uv;
  Vector2 offset;  ///< from the pen on the base line to the lower left corner
  Vector2 size;
};

/// How letters look and how much room they take. Measures are parts of the font size, and the same
/// with and without a screen.
class Font : public Asset {
 public:
  std::string regular;                 ///< a font file
  std::string bold;                    ///< none: the regular one, made fatter
  std::vector<std::string> fallbacks;  ///< have the characters that are missing

  float Ascent() const;      ///< above the base line
  float LineHeight() const;  ///< from one base line to the next
  float Advance(char32_t character, bool bold = false) const;
  float Kerning(char32_t left, char32_t right, bool bold = false) const;

  /// Drawn for one size in pixels, so that it is sharp. `shift` is a quarter of a pixel, 0 to 3.
  const Glyph& Draw(char32_t character, int pixels, int shift, bool bold) const;

  /// assets/shared/Default.font
  static Ref<Font> Default();

  Font();
  ~Font() override;
  void OnLoaded() override;

 private:
  struct Faces;
  std::unique_ptr<Faces> faces_;

  TYPE(Font, Asset)
};

}  // namespace engine

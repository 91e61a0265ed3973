/*
 * Opens font files with FreeType, tells how much room letters take and renders them into texture
 * pages. OnLoaded fills the lists of faces, the font's own file before the fallbacks, and FaceFor
 * picks from them for Advance, Kerning and Draw. Measures are read in font units and divided by
 * the em size, so they don't depend on the pixel size that Draw sets on a face. Advances and
 * glyphs are remembered until the font is loaded again. Without a face, measures fall back to
 * fixed numbers and glyphs have no texture.
 */
#include "engine/ui/Font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <algorithm>
#include <unordered_map>

#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"

namespace engine {

DESCRIBE(Font, FIELDS(regular, bold, fallbacks))
AT_START(Resources::Keep<Font>("shared", "font"));

namespace {

// One library serves all fonts. It isn't closed here, so a face may be closed however late.
FT_Library Library() {
  static FT_Library library = [] {
    FT_Library made = nullptr;
    FT_Init_FreeType(&made);
    return made;
  }();
  return library;
}

struct FaceCloser {
  void operator()(FT_Face face) const { FT_Done_Face(face); }
};
using Face = std::unique_ptr<FT_FaceRec, FaceCloser>;

/// Where glyphs are kept: rows of about the same height on square pages.
class Atlas {
 public:
  /// Gives the room's lower left corner on the newest page.
  Vector2Int Take(int width, int height) {
    // Rooms go from left to right with a pixel between them: after one of 20 by 30 at 0, 0 the
    // next starts at x 21, and the next row at y 31 if none was higher.
    if (x_ + width > kSide) {
      x_ = 0;
      y_ += rowHeight_ + 1;
      rowHeight_ = 0;
    }
    // The page that is full lives on through the glyphs that refer to it. The caller must not ask
    // for more than kSide either way, as even a new page wouldn't hold it.
    if (!page_ || y_ + height > kSide) {
      page_ = new Texture2D(kSide, kSide, TextureFormat::Alpha8);
      page_->SetName("Glyphs");
      x_ = y_ = rowHeight_ = 0;
    }
    const Vector2Int place{x_, y_};
    x_ += width + 1;
    rowHeight_ = std::max(rowHeight_, height);
    return place;
  }
  Texture2D& Page() { return *page_; }

  static constexpr int kSide = 1024;

 private:
  Ref<Texture2D> page_;
  int x_ = 0, y_ = 0, rowHeight_ = 0;
};

}  // namespace

struct Font::Faces {
  std::vector<Face> regular, bold;  // the fallbacks behind the font's own
  bool hasBold = false;
  mutable std::unordered_map<char32_t, float> advances[2];
  // References to its entries stay valid as the map grows, so what Draw returns lasts until
  // OnLoaded replaces the faces.
  mutable std::unordered_map<std::uint64_t, Glyph> glyphs;
  mutable Atlas atlas;

  const std::vector<Face>& Of(bool isBold) const { return isBold && hasBold ? bold : regular; }

  /// The first face that has the character, else the first one, which shows a box for it.
  FT_Face FaceFor(char32_t character, bool isBold) const {
    const std::vector<Face>& faces = Of(isBold);
    const auto found = std::ranges::find_if(
        faces, [&](const Face& face) { return FT_Get_Char_Index(face.get(), character) != 0; });
    return found != faces.end() ? found->get() : faces.empty() ? nullptr : faces.front().get();
  }
};

Font::Font() : faces_(std::make_unique<Faces>()) {}
Font::~Font() = default;

void Font::OnLoaded() {
  faces_ = std::make_unique<Faces>();
  const auto open = [&](std::vector<Face>& faces, const std::string& file) {
    FT_Face face = nullptr;
    if (FT_New_Face(Library(), file.c_str(), 0, &face) == 0) {
      faces.emplace_back(face);
    } else {
      Log::Error(Text("No font file ", file), this);
    }
  };
  open(faces_->regular, regular);
  if (!bold.empty()) open(faces_->bold, bold);
  // Settled before the fallbacks are opened: if the bold file fails, its list stays empty and Of
  // gives the regular faces, instead of a fallback passing for the bold one.
  faces_->hasBold = !faces_->bold.empty();
  for (const std::string& file : fallbacks) {
    open(faces_->regular, file);
    if (faces_->hasBold) open(faces_->bold, file);
  }
}

Ref<Font> Font::Default() {
  static Static<Ref<Font>> standard;
  if (!*standard) standard = Resources::Load<Font>("Default");
  if (!*standard) standard = new Font;  // texts then have measures, but no letters
  return *standard;
}

float Font::Ascent() const {
  if (faces_->regular.empty()) return 0.8f;
  const FT_Face face = faces_->regular.front().get();
  return static_cast<float>(face->ascender) / face->units_per_EM;
}

float Font::LineHeight() const {
  if (faces_->regular.empty()) return 1.2f;
  const FT_Face face = faces_->regular.front().get();
  return static_cast<float>(face->height) / face->units_per_EM;
}

float Font::Advance(char32_t character, bool bold) const {
  // The 0.5 goes in first and stands if no face can measure the character, so a failure isn't
  // tried again.
  const auto [known, isNew] = faces_->advances[bold].try_emplace(character, 0.5f);
  if (!isNew) return known->second;
  const FT_Face face = faces_->FaceFor(character, bold);
  if (face && FT_Load_Char(face, character, FT_LOAD_NO_SCALE) == 0)
    known->second = static_cast<float>(face->glyph->metrics.horiAdvance) / face->units_per_EM;
  return known->second;
}

float Font::Kerning(char32_t left, char32_t right, bool bold) const {
  const FT_Face face = faces_->FaceFor(left, bold);
  // Only letters from the same face can be kerned; a fallback next to the main face gets 0.
  if (!face || !FT_HAS_KERNING(face) || face != faces_->FaceFor(right, bold)) return 0;
  FT_Vector kerning{};
  FT_Get_Kerning(face, FT_Get_Char_Index(face, left), FT_Get_Char_Index(face, right),
                 FT_KERNING_UNSCALED, &kerning);
  return static_cast<float>(kerning.x) / face->units_per_EM;
}

const Glyph& Font::Draw(char32_t character, int pixels, int shift, bool bold) const {
  // Bit 0 is bold, bits 1 and 2 the shift, then the pixels, and the character is in the upper
  // half. For 20 pixels, shift 2 and bold the lower half is 160 + 4 + 1 = 165. A shift above 3
  // would run into the pixels.
  const std::uint64_t key = std::uint64_t{character} << 32 | std::uint64_t(pixels) << 3 |
                            std::uint64_t(shift) << 1 | std::uint64_t{bold};
  const auto [known, isNew] = faces_->glyphs.try_emplace(key);
  Glyph& glyph = known->second;
  if (!isNew || character <= ' ') return glyph;  // tabs are blanks, which no font has

  const FT_Face face = faces_->FaceFor(character, bold);
  if (!face || FT_Set_Pixel_Sizes(face, 0, pixels) != 0 ||
      FT_Load_Char(face, character, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) != 0)
    return glyph;
  FT_GlyphSlot slot = face->glyph;
  // Outlines are in 64ths of a pixel, so a letter of 24 pixels grows by 64, one whole pixel. The
  // shift below is in quarters, 16 each.
  if (bold && !faces_->hasBold) FT_Outline_Embolden(&slot->outline, pixels * 64 / 24);
  FT_Outline_Translate(&slot->outline, shift * 16, 0);
  if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL) != 0) return glyph;

  // With an empty pixel all round, so that edges stay soft when it is turned or stretched.
  const FT_Bitmap& bitmap = slot->bitmap;
  const int columns = static_cast<int>(bitmap.width), rows = static_cast<int>(bitmap.rows);
  const int width = columns + 2, height = rows + 2;
  if (columns == 0 || rows == 0 || std::max(width, height) > Atlas::kSide) return glyph;
  const Vector2Int place = faces_->atlas.Take(width, height);
  Texture2D& page = faces_->atlas.Page();
  static std::vector<Color32> row;
  row.resize(static_cast<std::size_t>(columns));
  for (int y = 0; y < rows; ++y) {
    const auto* shades = bitmap.buffer + std::ptrdiff_t{y} * bitmap.pitch;
    std::transform(shades, shades + columns, row.begin(),
                   [](std::uint8_t shade) { return Color32(255, 255, 255, shade); });
    // FreeType's first row is the top one, while the page counts from the bottom. With 10 rows at
    // place.y 0, row 0 goes to 10 and row 9 to 1, which leaves 0 and 11 as the empty border.
    page.SetRow(place.x + 1, place.y + rows - y, row);
  }
  page.Apply();

  constexpr float kSide = Atlas::kSide;
  glyph.texture = &page;
  glyph.uv = {place.x / kSide, place.y / kSide, width / kSide, height / kSide};
  glyph.offset = {static_cast<float>(slot->bitmap_left - 1),
                  static_cast<float>(slot->bitmap_top - rows - 1)};
  glyph.size = {static_cast<float>(width), static_cast<float>(height)};
  return glyph;
}

}  // namespace engine

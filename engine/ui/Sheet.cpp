#include "engine/ui/Sheet.h"

#include <array>
#include <cmath>

#include "engine/ui/Font.h"
#include "engine/ui/TextLayout.h"

namespace engine {

void Sheet::AddFan(std::span<const Vector2> corners, std::span<const Vector2> uvs, Color32 color,
                   Ref<Texture> texture) {
  if (patches.empty() || patches.back().texture != texture) patches.push_back({texture, {}, {}});
  Patch& patch = patches.back();
  const auto first = static_cast<std::uint32_t>(patch.vertices.size());
  for (std::size_t i = 0; i < corners.size(); ++i)
    patch.vertices.push_back({Vector3(corners[i]), uvs[i], color});
  for (std::uint32_t i = 2; i < corners.size(); ++i)
    patch.indices.insert(patch.indices.end(), {first, first + i - 1, first + i});
}

static std::array<Vector2, 4> CornersOf(Rect rect) {
  const Vector2 low = rect.Min(), high = rect.Max();
  return {low, Vector2(low.x, high.y), high, Vector2(high.x, low.y)};
}

void Sheet::AddRect(Rect place, Rect uv, Color32 color, Ref<Texture> texture) {
  AddFan(CornersOf(place), CornersOf(uv), color, texture);
}

void Sheet::AddText(const TextLayout& layout, const Font& font, Rect place, TextAnchor alignment,
                    Color color, int visibleCharacters) {
  constexpr float kLargest = 200;  // pixels; larger letters are stretched
  const float side = static_cast<float>(static_cast<int>(alignment) % 3) / 2;
  const float down = static_cast<float>(static_cast<int>(alignment) / 3) / 2;
  const float top = place.Max().y - (place.height - layout.size.y) * down;

  for (const TextLayout::Line& line : layout.lines) {
    const float left = place.x + (place.width - line.width) * side;
    for (int i = line.first; i < line.end && i < visibleCharacters; ++i) {
      const TextLayout::Character& character = layout.characters[i];
      const float wanted = Mathf::Max(character.size * scale, 1.0f);
      const float pixels = Mathf::Min(std::round(wanted), kLargest);
      // From pixels of the glyph to units. Rounded sizes differ by less than half a pixel.
      const float unit = wanted > kLargest ? wanted / (kLargest * scale) : 1 / scale;

      Vector2 pen{left + character.pen.x, top + character.pen.y};
      int shift = 0;
      if (isUpright) {
        const Vector2 pixel = origin + pen * scale;
        const float quarters = std::floor(pixel.x * 4 + 0.5f);
        shift = static_cast<int>(quarters - 4 * std::floor(quarters / 4));
        pen = (Vector2(std::floor(quarters / 4), std::round(pixel.y)) - origin) / scale;
      }
      const Glyph& glyph =
          font.Draw(character.code, static_cast<int>(pixels), shift, character.bold);
      if (!glyph.texture) continue;
      const Rect box(pen + glyph.offset * unit, glyph.size * unit);
      std::array<Vector2, 4> corners = CornersOf(box);
      if (character.italic)
        for (Vector2& corner : corners) corner.x += (corner.y - pen.y) * 0.2f;
      const Color paint =
          character.color ? character.color->WithAlpha(character.color->a * color.a) : color;
      AddFan(corners, CornersOf(glyph.uv), paint, glyph.texture);
    }
  }
}

}  // namespace engine

/*
 * Builds triangles for flat shapes, lines and text, collected in patches of one texture each. Each
 * shape asks PatchFor for the patch to append to, and its indices are offset by the vertices
 * already there. Soft edges are strips one pixel wide that fade to clear, so scale must be set
 * before shapes, lines or text are added. CutTo stands apart and clips a convex outline to a
 * rectangle.
 */
#include "engine/ui/Sheet.h"

#include <array>
#include <cmath>

#include "engine/ui/Font.h"
#include "engine/ui/TextLayout.h"

namespace engine {

void Sheet::Clear() {
  if (patches.empty()) return;
  // The first patch stays, as clearing its vectors keeps their capacity.
  patches.resize(1);
  patches[0].vertices.clear();
  patches[0].indices.clear();
}

// Only the last patch is considered, which keeps the drawing order: textures A, B, A make three
// patches. An empty last patch just takes the new texture. The reference holds until another patch
// is added.
Sheet::Patch& Sheet::PatchFor(Ref<Texture> texture) {
  if (!patches.empty() && patches.back().vertices.empty()) patches.back().texture = texture;
  if (patches.empty() || patches.back().texture != texture) patches.push_back({texture, {}, {}});
  return patches.back();
}

void Sheet::Add(const Patch& patch) {
  Patch& whole = PatchFor(patch.texture);
  const auto first = static_cast<std::uint32_t>(whole.vertices.size());
  whole.vertices.insert(whole.vertices.end(), patch.vertices.begin(), patch.vertices.end());
  // Indices count from the patch's own start: behind 4 vertices, index 2 becomes 6.
  for (const std::uint32_t index : patch.indices) whole.indices.push_back(first + index);
}

// Needs a uv for each corner. Four corners give the triangles 0 1 2 and 0 2 3; fewer than three
// give none.
void Sheet::AddFan(std::span<const Vector2> corners, std::span<const Vector2> uvs, Color32 color,
                   Ref<Texture> texture) {
  Patch& patch = PatchFor(texture);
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

/// The way to the left of a point that moves the lines on both sides of it by 1.
static Vector2 SideOf(std::span<const Vector2> points, std::size_t i, bool isClosed) {
  // Adds the normals of both lines and divides by 1 + their dot product. Straight on, that is 2 /
  // 2 = 1; at a right angle the length is 1.41, the diagonal of the corner. The floor of 0.25
  // keeps sharp turns below about 2.83. Ends of an open line use their single segment for both.
  const std::size_t count = points.size();
  const bool isFirst = i == 0 && !isClosed, isLast = i + 1 == count && !isClosed;
  const Vector2 after = (points[(i + 1) % count] - points[i]).Normalized();
  const Vector2 before = (points[i] - points[(i + count - 1) % count]).Normalized();
  const Vector2 one = Vector2::Perpendicular(isFirst ? after : before);
  const Vector2 other = Vector2::Perpendicular(isLast ? before : after);
  return (one + other) / Mathf::Max(1 + Vector2::Dot(one, other), 0.25f);
}

// Puts an opaque corner half a pixel inside and a clear one half a pixel outside, so the fade is
// centred on the true edge. Left is outwards only for clockwise corners.
void Sheet::AddShape(std::span<const Vector2> corners, Color32 color) {
  if (corners.size() < 3) return;
  const float half = 0.5f / scale;  // of a pixel
  Patch& patch = PatchFor({});
  const auto first = static_cast<std::uint32_t>(patch.vertices.size());
  const auto count = static_cast<std::uint32_t>(corners.size());
  // The same colour with no alpha, so the edge fades without changing its hue.
  Color32 clear = color;
  clear.a = 0;
  for (std::uint32_t i = 0; i < count; ++i) {
    const Vector2 side = SideOf(corners, i, true) * half;
    patch.vertices.push_back({Vector3(corners[i] - side), {}, color});
    patch.vertices.push_back({Vector3(corners[i] + side), {}, clear});
  }
  for (std::uint32_t i = 0; i < count; ++i) {
    const std::uint32_t inner = first + i * 2, next = first + (i + 1) % count * 2;
    // The fan over the inner corners, which have even offsets, starts at the third one. The soft
    // edge follows as two triangles per side; a triangle makes 1 + 6 in all.
    if (i > 1) patch.indices.insert(patch.indices.end(), {first, inner - 2, inner});
    patch.indices.insert(patch.indices.end(), {inner, inner + 1, next + 1, inner, next + 1, next});
  }
}

void Sheet::AddLine(std::span<const Vector2> points, bool isClosed, float width, Color32 color) {
  if (points.size() < 2) return;
  const float pixel = 1 / scale;
  // Lines thinner than a pixel are fainter instead.
  color.a = static_cast<std::uint8_t>(color.a * Mathf::Min(width * scale, 1.0f));
  // At least a pixel, or the two middle rows below would change sides.
  width = Mathf::Max(width, pixel);
  Color32 clear = color;
  clear.a = 0;
  Patch& patch = PatchFor({});
  const auto first = static_cast<std::uint32_t>(patch.vertices.size());
  const auto count = static_cast<std::uint32_t>(points.size());
  for (std::uint32_t i = 0; i < count; ++i) {
    const Vector2 side = SideOf(points, i, isClosed);
    // Four rows across the line. For a width of 3 and a pixel of 1 they lie at 2, 1, -1 and -2: a
    // solid core of 2, and fades whose middles are 3 apart.
    for (const auto& [way, shade] : {std::pair{(width + pixel) / 2, clear},
                                     {(width - pixel) / 2, color},
                                     {(pixel - width) / 2, color},
                                     {(-width - pixel) / 2, clear}})
      patch.vertices.push_back({Vector3(points[i] + side * way), {}, shade});
  }
  // An open line has one segment fewer than points; a closed one wraps round to the first.
  for (std::uint32_t i = 0; i + (isClosed ? 0 : 1) < count; ++i)
    for (std::uint32_t row = 0; row < 3; ++row) {
      const std::uint32_t here = first + i * 4 + row, next = first + (i + 1) % count * 4 + row;
      patch.indices.insert(patch.indices.end(), {here, next, next + 1, here, next + 1, here + 1});
    }
}

void Sheet::AddText(const TextLayout& layout, const Font& font, Rect place, TextAnchor alignment,
                    Color color, int visibleCharacters) {
  constexpr float kLargest = 200;  // pixels; larger letters are stretched
  // The remainder picks the column and the quotient the row: 5 gives 1 across and 0.5 down, the
  // middle of the right side.
  const float side = static_cast<float>(static_cast<int>(alignment) % 3) / 2;
  const float down = static_cast<float>(static_cast<int>(alignment) / 3) / 2;
  const float top = place.Max().y - (place.height - layout.size.y) * down;

  for (const TextLayout::Line& line : layout.lines) {
    const float left = place.x + (place.width - line.width) * side;
    // The limit counts through the whole text, while lines are placed by their full width, so text
    // that appears bit by bit doesn't move.
    for (int i = line.first; i < line.end && i < visibleCharacters; ++i) {
      const TextLayout::Character& character = layout.characters[i];
      const float wanted = Mathf::Max(character.size * scale, 1.0f);
      // At scale 1, size 18.4 is drawn at 18 and not stretched, which keeps it sharp; size 400 is
      // drawn at 200 with a unit of 2.
      const float pixels = Mathf::Min(std::round(wanted), kLargest);
      // From pixels of the glyph to units. Rounded sizes differ by less than half a pixel.
      const float unit = wanted > kLargest ? wanted / (kLargest * scale) : 1 / scale;

      Vector2 pen{left + character.pen.x, top + character.pen.y};
      int shift = 0;
      if (isUpright) {
        const Vector2 pixel = origin + pen * scale;
        // Snaps to quarter pixels across and whole ones down. At 10.3 this gives 41 quarters:
        // pixel 10 and a shift of 1. Rounding down keeps the shift within 0 to 3 left of zero too:
        // -0.3 becomes pixel -1 and shift 3.
        const float quarters = std::floor(pixel.x * 4 + 0.5f);
        shift = static_cast<int>(quarters - 4 * std::floor(quarters / 4)) & 3;
        pen = (Vector2(std::floor(quarters / 4), std::round(pixel.y)) - origin) / scale;
      }
      const Glyph& glyph =
          font.Draw(character.code, static_cast<int>(pixels), shift, character.bold);
      if (!glyph.texture) continue;
      const Rect box(pen + glyph.offset * unit, glyph.size * unit);
      std::array<Vector2, 4> corners = CornersOf(box);
      // Slants about the base line: a corner 10 above it moves 2 to the right, one below it to the
      // left.
      if (character.italic)
        for (Vector2& corner : corners) corner.x += (corner.y - pen.y) * 0.2f;
      // A character's own colour replaces the text's, but the alphas multiply, so coloured words
      // fade along with the rest.
      const Color paint =
          character.color ? character.color->WithAlpha(character.color->a * color.a) : color;
      AddFan(corners, CornersOf(glyph.uv), paint, glyph.texture);
    }
  }
}

// Cuts along one side after another, each time going round the corners left by the cut before.
// Nothing remains if the shape lies outside. The static buffer saves allocations, but is shared by
// all calls, so they must not overlap.
void CutTo(Rect rect, std::vector<DrawVertex>& corners) {
  static std::vector<DrawVertex> before;
  const auto cut = [&corners](auto&& depth) {  // how far inside a point lies
    before.swap(corners);
    corners.clear();
    for (std::size_t i = 0; i < before.size(); ++i) {
      const DrawVertex &from = before[i], &to = before[(i + 1) % before.size()];
      const float a = depth(from.position), b = depth(to.position);
      if (a >= 0) corners.push_back(from);
      // Past this the signs differ, so a - b can't be zero. Depths 2 and -6 cross at 2 / 8 = 0.25
      // of the way, where uv and colour are blended as well.
      if ((a >= 0) == (b >= 0)) continue;
      const float part = a / (a - b);
      corners.push_back({Vector3::Lerp(from.position, to.position, part),
                         Vector2::Lerp(from.uv, to.uv, part),
                         Color::Lerp(from.color, to.color, part)});
    }
  };
  cut([rect](Vector3 point) { return point.x - rect.x; });
  cut([rect](Vector3 point) { return rect.Max().x - point.x; });
  cut([rect](Vector3 point) { return point.y - rect.y; });
  cut([rect](Vector3 point) { return rect.Max().y - point.y; });
}

}  // namespace engine

/*
 * Turns images into shapes on a Sheet and works out the tint that a graphic has at the moment. An
 * image starts as its rectangle or as the ring of corners from Rounded, which a fill then cuts
 * straight with CutOff or by angle with Swept, before it goes to the sheet as a rectangle, fan,
 * line or shape. Texture coordinates are taken from where a point lies in the rectangle, so a
 * partial fill cuts the picture and doesn't squeeze it. Rounded hands out one shared list, which
 * has to be used up before it is called again.
 */
#include "engine/ui/Graphic.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/base/Scratch.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/Sheet.h"

namespace engine {

ENUM(Image::FillMethod, Horizontal, Vertical, Radial)
DESCRIBE(Graphic, FIELDS(color, raycastTarget))
DESCRIBE(Image, FIELDS(sprite, cornerRadius, lineWidth, fillMethod, fillOrigin, fillAmount_),
         NEEDS(RectTransform))
DESCRIBE(RawImage, FIELDS(texture, uvRect, cornerRadius), NEEDS(RectTransform))
DESCRIBE(Shadow, FIELDS(effectColor, effectDistance))
DESCRIBE(Outline)

// ---- Tint --------------------------------------------------------------------------------------

static float Now(bool realTime) { return realTime ? Time::unscaledTime : Time::time; }

void Graphic::CrossFadeColor(Color target, float duration, bool ignoreTimeScale, bool useAlpha) {
  // Read before the other fields change, so a fade that interrupts another goes on from the color
  // reached so far. Without useAlpha that alpha is also kept to the end.
  from_ = Tint();
  to_ = useAlpha ? target : target.WithAlpha(from_.a);
  duration_ = duration;
  realTime_ = ignoreTimeScale;
  start_ = Now(realTime_);
}

Color Graphic::Tint() const {
  if (duration_ <= 0) return to_;
  return Color::Lerp(from_, to_, (Now(realTime_) - start_) / duration_);
}

// ---- Images ------------------------------------------------------------------------------------

namespace {

/// A part of the unit square: what is left of an image between two heights or widths.
struct Span {
  float low = 0, high = 1;
};

Rect Within(Rect rect, Span x, Span y) {
  return {rect.x + rect.width * x.low, rect.y + rect.height * y.low, rect.width * (x.high - x.low),
          rect.height * (y.high - y.low)};
}

/// Two corners at one place would fold the shape over itself there.
void Unite(std::vector<Vector2>& corners) {
  const auto isSame = [](Vector2 a, Vector2 b) { return (a - b).SqrMagnitude() < 1e-4f; };
  corners.erase(std::unique(corners.begin(), corners.end(), isSame), corners.end());
  // The line is closed, so its last corner is a neighbour of the first, which std::unique doesn't
  // compare.
  if (corners.size() > 1 && isSame(corners.back(), corners.front())) corners.pop_back();
}

/// Clockwise from the middle of the upper side. Gives a list that the next call overwrites.
std::vector<Vector2>& Rounded(Rect place, float radius, float scale) {
  radius = Mathf::Clamp(radius, 0.0f, Mathf::Min(place.width, place.height) / 2);
  // Pieces for each corner grow with the root of the radius in pixels: 16 pixels give 8. Below
  // half a pixel a single point does.
  const int pieces = radius * scale < 0.5f ? 0 : Mathf::CeilToInt(std::sqrt(radius * scale) * 2);
  const Vector2 reach = place.Size() / 2 - Vector2(radius, radius);
  static std::vector<Vector2> corners;
  corners.clear();
  corners.push_back(place.Center() + Vector2(0, place.height / 2));
  for (int corner = 0; corner < 4; ++corner) {
    const Vector2 middle =
        place.Center() +
        Vector2(corner < 2 ? reach.x : -reach.x, corner == 0 || corner == 3 ? reach.y : -reach.y);
    for (int i = 0; i <= pieces; ++i) {
      // Without pieces the one point lies at 45 degrees and the radius times the root of 2 from
      // the middle, which is exactly the sharp corner of the rectangle.
      const float part = pieces == 0 ? 0.5f : static_cast<float>(i) / static_cast<float>(pieces);
      const float angle = (static_cast<float>(corner) + part) * Mathf::kPi / 2;
      const float reachOut = pieces == 0 ? radius * 1.41421356f : radius;
      corners.push_back(middle + Vector2(std::sin(angle), std::cos(angle)) * reachOut);
    }
  }
  Unite(corners);
  return corners;
}

/// What a hand at the centre sweeps of a closed line: it starts at a side and turns clockwise.
std::vector<Vector2> Swept(const std::vector<Vector2>& line, Vector2 center, int origin,
                           float amount) {
  const auto angleOf = [center](Vector2 point) {
    return Mathf::Repeat(std::atan2(point.x - center.x, point.y - center.y) * Mathf::kRad2Deg, 360);
  };
  // Angles run clockwise from the top: origin 0 starts at the bottom (180), 1 at the right (90), 2
  // at the top (0) and 3 at the left (270).
  const float start = Mathf::Repeat(180 - 90 * static_cast<float>(origin), 360);
  const auto onLine = [&](float degrees) {
    const Vector2 way{std::sin(degrees * Mathf::kDeg2Rad), std::cos(degrees * Mathf::kDeg2Rad)};
    for (std::size_t i = 0; i < line.size(); ++i) {
      const Vector2 from = line[i] - center, edge = line[(i + 1) % line.size()] - line[i];
      const float across = Vector2::Dot(Vector2::Perpendicular(way), edge);
      if (across == 0) continue;
      const float along = -Vector2::Dot(Vector2::Perpendicular(way), from) / across;
      const Vector2 point = from + edge * along;
      // The hand's line meets the outline on both sides of the centre; the last test takes the
      // crossing in front of the hand, not the one behind.
      if (along >= 0 && along <= 1 && Vector2::Dot(point, way) > 0) return center + point;
    }
    return center;
  };
  std::vector<std::pair<float, Vector2>> between;
  for (const Vector2 point : line) {
    const float angle = Mathf::Repeat(angleOf(point) - start, 360);
    // Points at either end are left out, as onLine adds those itself and doubles would fold the
    // shape. Angles count from the start, so sorting holds past 360 too.
    if (angle > 0.01f && angle < amount * 360 - 0.01f) between.emplace_back(angle, point);
  }
  std::ranges::stable_sort(between, {}, &std::pair<float, Vector2>::first);
  // For a quarter from the top of a square of 100 round 0, 0 this gives 0, 50, then the corner 50,
  // 50 and at last 50, 0. The centre isn't included; callers put it in front for a filled shape.
  std::vector<Vector2> part{onLine(start)};
  for (const auto& [angle, point] : between) part.push_back(point);
  part.push_back(onLine(start + amount * 360));
  return part;
}

/// Leaves of a convex shape what lies in a rectangle.
void CutOff(std::vector<Vector2>& corners, Rect kept) {
  static std::vector<DrawVertex> vertices;
  vertices.clear();
  for (const Vector2 corner : corners) vertices.push_back({Vector3(corner), {}, {}});
  CutTo(kept, vertices);
  corners.clear();
  for (const DrawVertex& vertex : vertices) corners.emplace_back(vertex.position);
  Unite(corners);
}

/// Nine parts, of which the corners keep their size.
void AddFrame(Sheet& sheet, Rect place, const Sprite& sprite, float unit, Color color) {
  const Rect uv = sprite.UvRect();
  const Vector2 pixels = sprite.SizeInPixels();
  const Vector4 border = sprite.border;
  // Borders too wide for the place shrink together: 30 and 30 at unit 1 on a width of 40 give 2/3,
  // so each takes 20 and the middle column vanishes. The tiny lower limit avoids dividing by zero
  // where there is no border.
  const float squeeze =
      Mathf::Min(1.0f, Mathf::Min(place.width / Mathf::Max((border.x + border.z) * unit, 1e-6f),
                                  place.height / Mathf::Max((border.y + border.w) * unit, 1e-6f)));
  const float wide = unit * squeeze / place.width, high = unit * squeeze / place.height;
  const std::array xs{0.0f, border.x * wide, 1 - border.z * wide, 1.0f};
  const std::array ys{0.0f, border.y * high, 1 - border.w * high, 1.0f};
  // The squeeze isn't applied here, so a shrunken border still shows its whole part of the
  // texture.
  const std::array us{0.0f, border.x / pixels.x, 1 - border.z / pixels.x, 1.0f};
  const std::array vs{0.0f, border.y / pixels.y, 1 - border.w / pixels.y, 1.0f};
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column)
      if (xs[column] < xs[column + 1] && ys[row] < ys[row + 1])
        sheet.AddRect(Within(place, {xs[column], xs[column + 1]}, {ys[row], ys[row + 1]}),
                      Within(uv, {us[column], us[column + 1]}, {vs[row], vs[row + 1]}), color,
                      sprite.texture);
}

/// Canvas units for each pixel of a sprite.
float UnitOf(const Sprite& sprite) { return 100 / sprite.pixelsPerUnit; }

}  // namespace

void Image::Draw(Sheet& sheet) const {
  const Ref<RectTransform> rectangle = RectTransform::Of(*this);
  if (!rectangle || fillAmount_ <= 0) return;
  const Rect place = rectangle->GetRect();
  // Any origin but 0 fills from the far end: an amount of 0.3 leaves 0.7 to 1.
  const Span part = fillOrigin == 0 ? Span{0, fillAmount_} : Span{1 - fillAmount_, 1};
  const Span x = fillMethod == Horizontal ? part : Span();
  const Span y = fillMethod == Vertical ? part : Span();
  const bool isSwept = fillMethod == Radial && fillAmount_ < 1;

  if (const Sprite* shown = sprite.Get()) {
    const Rect uv = shown->UvRect();
    if (isSwept) {
      std::vector<Vector2> corners =
          Swept(Rounded(place, 0, 1), place.Center(), fillOrigin, fillAmount_);
      corners.insert(corners.begin(), place.Center());
      std::vector<Vector2> uvs;
      for (const Vector2 corner : corners)
        uvs.push_back(uv.Min() + Vector2((corner.x - place.x) / place.width * uv.width,
                                         (corner.y - place.y) / place.height * uv.height));
      sheet.AddFan(corners, uvs, color, shown->texture);
    } else if (fillAmount_ >= 1 && shown->border.SqrMagnitude() > 0) {
      // Only a full image gets its frame; a partly filled one is cut from the plain picture.
      AddFrame(sheet, place, *shown, UnitOf(*shown), color);
    } else {
      sheet.AddRect(Within(place, x, y), Within(uv, x, y), color, shown->texture);
    }
    return;
  }

  if (cornerRadius <= 0 && lineWidth <= 0 && !isSwept)
    return sheet.AddRect(Within(place, x, y), {0, 0, 1, 1}, color);
  // The path moves in by half the line: with a line of 4 on a width of 100 it runs from 2 to 98,
  // and the radius loses 2 as well.
  const float inset = lineWidth / 2;
  const Rect edge{place.x + inset, place.y + inset, place.width - lineWidth,
                  place.height - lineWidth};
  std::vector<Vector2>& corners = Rounded(edge, cornerRadius - inset, sheet.scale);
  if (isSwept)
    corners = Swept(corners, place.Center(), fillOrigin, fillAmount_);
  else if (fillAmount_ < 1)
    CutOff(corners, Within(place, x, y));
  // A swept line stays open and goes without the centre, which would draw two spokes; only the
  // filled shape below needs it.
  if (lineWidth > 0) return sheet.AddLine(corners, !isSwept, lineWidth, color);
  if (isSwept) corners.insert(corners.begin(), place.Center());
  sheet.AddShape(corners, color);
}

Vector2 Image::PreferredSize() const {
  // A sprite with 200 pixels per unit takes half a canvas unit for each pixel, so 300 pixels
  // become 150.
  return sprite ? sprite->SizeInPixels() * UnitOf(*sprite) : Graphic::PreferredSize();
}

void RawImage::Draw(Sheet& sheet) const {
  const Ref<RectTransform> rectangle = RectTransform::Of(*this);
  if (!rectangle) return;
  const Rect place = rectangle->GetRect();
  // Still Rounded's shared list, so nothing up to AddFan may call Rounded again. Each corner needs
  // its own entry in uvs, in the same order.
  const std::vector<Vector2>& corners = Rounded(place, cornerRadius, sheet.scale);
  Scratch<std::vector<Vector2>> uvs;
  for (const Vector2 corner : corners)
    uvs->push_back(uvRect.Min() + Vector2((corner.x - place.x) / place.width * uvRect.width,
                                          (corner.y - place.y) / place.height * uvRect.height));
  sheet.AddFan(corners, *uvs, color, texture);
}

}  // namespace engine

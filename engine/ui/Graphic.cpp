#include "engine/ui/Graphic.h"

#include <array>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/Sheet.h"

namespace engine {

ENUM(Image::FillMethod, Horizontal, Vertical, Radial)
DESCRIBE(Graphic, FIELDS(color, raycastTarget))
DESCRIBE(Image, FIELDS(sprite, fillMethod, fillOrigin, fillAmount_))
DESCRIBE(RawImage, FIELDS(texture, uvRect))
DESCRIBE(Shadow, FIELDS(effectColor, effectDistance))
DESCRIBE(Outline)

// ---- Tint --------------------------------------------------------------------------------------

static float Now(bool realTime) { return realTime ? Time::unscaledTime : Time::time; }

void Graphic::CrossFadeColor(Color target, float duration, bool ignoreTimeScale, bool useAlpha) {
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

Vector2 At(Rect rect, Vector2 part) { return rect.Min() + Vector2::Scale(rect.Size(), part); }

/// The part of the unit square that a hand sweeps, which starts at a side and turns clockwise.
std::vector<Vector2> Sweep(int origin, float amount) {
  const float start = 180 - 90 * static_cast<float>(origin), end = start + 360 * amount;
  const auto onEdge = [](float degrees) {
    const Vector2 way{std::sin(degrees * Mathf::kDeg2Rad), std::cos(degrees * Mathf::kDeg2Rad)};
    return Vector2(0.5f, 0.5f) + way / (2 * Mathf::Max(Mathf::Abs(way.x), Mathf::Abs(way.y)));
  };
  std::vector<Vector2> corners{{0.5f, 0.5f}, onEdge(start)};
  for (float corner = std::floor((start - 45) / 90 + 1) * 90 + 45; corner < end; corner += 90)
    corners.push_back(onEdge(corner));
  corners.push_back(onEdge(end));
  return corners;
}

/// Nine parts, of which the corners keep their size.
void AddFrame(Sheet& sheet, Rect place, const Sprite& sprite, float unit, Color color) {
  const Rect uv = sprite.UvRect();
  const Vector2 pixels = sprite.SizeInPixels();
  const Vector4 border = sprite.border;
  const float squeeze =
      Mathf::Min(1.0f, Mathf::Min(place.width / Mathf::Max((border.x + border.z) * unit, 1e-6f),
                                  place.height / Mathf::Max((border.y + border.w) * unit, 1e-6f)));
  const float wide = unit * squeeze / place.width, high = unit * squeeze / place.height;
  const std::array xs{0.0f, border.x * wide, 1 - border.z * wide, 1.0f};
  const std::array ys{0.0f, border.y * high, 1 - border.w * high, 1.0f};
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
  const RectTransform* rectangle = RectTransform::Of(*this);
  if (!rectangle || fillAmount_ <= 0) return;
  const Rect place = rectangle->GetRect();
  const Sprite* shown = sprite.Get();
  const Rect uv = shown ? shown->UvRect() : Rect(0, 0, 1, 1);
  const Ref<Texture> texture = shown ? Ref<Texture>(shown->texture) : nullptr;

  if (fillAmount_ >= 1) {
    if (shown && shown->border.SqrMagnitude() > 0)
      AddFrame(sheet, place, *shown, UnitOf(*shown), color);
    else
      sheet.AddRect(place, uv, color, texture);
  } else if (fillMethod == Radial) {
    const std::vector<Vector2> parts = Sweep(fillOrigin, fillAmount_);
    std::vector<Vector2> corners, uvs;
    for (const Vector2 part : parts) {
      corners.push_back(At(place, part));
      uvs.push_back(At(uv, part));
    }
    sheet.AddFan(corners, uvs, color, texture);
  } else {
    const Span part = fillOrigin == 0 ? Span{0, fillAmount_} : Span{1 - fillAmount_, 1};
    const Span x = fillMethod == Horizontal ? part : Span(),
               y = fillMethod == Vertical ? part : Span();
    sheet.AddRect(Within(place, x, y), Within(uv, x, y), color, texture);
  }
}

Vector2 Image::PreferredSize() const {
  return sprite ? sprite->SizeInPixels() * UnitOf(*sprite) : Graphic::PreferredSize();
}

void RawImage::Draw(Sheet& sheet) const {
  if (const RectTransform* rectangle = RectTransform::Of(*this))
    sheet.AddRect(rectangle->GetRect(), uvRect, color, texture);
}

std::vector<Vector2> Outline::Offsets() const {
  const Vector2 way = effectDistance;
  return {way, {-way.x, way.y}, {way.x, -way.y}, way * -1};
}

}  // namespace engine

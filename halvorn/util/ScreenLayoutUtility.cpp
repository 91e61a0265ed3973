/*
 * Changes single coordinates of interface rectangles and turns positions into pixels counted from
 * the top. The methods that look at the world go through the main camera, which must have been set
 * before.
 */
#include "halvorn/util/ScreenLayoutUtility.h"

#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/util/MainCameraHolder.h"

namespace halvorn {

// Position and size are set as a pair, so the other coordinate is read and written back unchanged.
void ScreenLayoutUtility::SetAnchoredX(RectTransform& rect, float x) {
  rect.SetAnchoredPosition({x, rect.AnchoredPosition().y});
}
void ScreenLayoutUtility::SetAnchoredY(RectTransform& rect, float y) {
  rect.SetAnchoredPosition({rect.AnchoredPosition().x, y});
}
void ScreenLayoutUtility::SetAnchoredPosition(RectTransform& rect, float x, float y) {
  rect.SetAnchoredPosition({x, y});
}
void ScreenLayoutUtility::SetWidth(RectTransform& rect, float width) {
  rect.SetSizeDelta({width, rect.SizeDelta().y});
}
void ScreenLayoutUtility::SetHeight(RectTransform& rect, float height) {
  rect.SetSizeDelta({rect.SizeDelta().x, height});
}
void ScreenLayoutUtility::SetSize(RectTransform& rect, float width, float height) {
  rect.SetSizeDelta({width, height});
}

Rect ScreenLayoutUtility::GetScreenRect(const RectTransform& rect) {
  const Vector3 scale = rect.LossyScale(), position = rect.Position();
  const Vector2 size(rect.Width() * scale.x, rect.Height() * scale.y), pivot = rect.Pivot();
  // Interface positions count upwards and mark the pivot. On a screen 1080 high, a rectangle 50
  // high at y = 100 with its pivot at the bottom begins at 1080 - 100 - 50 = 930.
  return {position.x - pivot.x * size.x, Screen::height() - position.y - (1 - pivot.y) * size.y,
          size.x, size.y};
}

// A depth of exactly 0, level with the camera, still counts as in front.
bool ScreenLayoutUtility::IsInFrontOfCamera(Vector3 position) {
  return (*MainCameraHolder::MainCamera)->WorldToScreenPoint(position).z >= 0;
}

Vector2 ScreenLayoutUtility::WorldToScreenTopLeft(Vector3 position) {
  const Vector3 point = (*MainCameraHolder::MainCamera)->WorldToScreenPoint(position);
  return {point.x, Screen::height() - point.y};
}

Rect ScreenLayoutUtility::WorldBoundsToScreenRect(const Bounds& bounds) {
  // Starts from a real corner, so that no made-up point such as (0, 0) widens the result.
  Vector2 low = WorldToScreenTopLeft(bounds.Corner(0)), high = low;
  for (int corner = 1; corner < 8; ++corner) {
    const Vector2 seen = WorldToScreenTopLeft(bounds.Corner(corner));
    low = Vector2::Min(low, seen);
    high = Vector2::Max(high, seen);
  }
  return Rect::MinMax(low, high);
}

}  // namespace halvorn

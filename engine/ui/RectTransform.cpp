/*
 * Turns anchors, pivot, anchored position and size delta into a size and a local position on the
 * parent's rectangle. Setters go through Change to Arrange, which reads the parent's size and then
 * descends, so a parent is settled before its children. OnPlaced goes the other way and derives
 * the anchored position from the local one.
 */
#include "engine/ui/RectTransform.h"

#include "engine/scene/Describe.h"

namespace engine {

ENUM(RectPlace, Given, Fill, TopLeft, Top, TopRight, Left, Right, BottomLeft, Bottom, BottomRight,
     TopEdge, LeftEdge, RightEdge, BottomEdge)
DESCRIBE(RectTransform,
         FIELDS(place_, anchorMin_, anchorMax_, pivot_, anchoredPosition_, sizeDelta_))

/// What each place stands for, in their order.
constexpr struct {
  Vector2 anchorMin, anchorMax, pivot;
} kPlaces[] = {{{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}},
               {{0, 0}, {1, 1}, {0.5f, 0.5f}},
               {{0, 1}, {0, 1}, {0, 1}},
               {{0.5f, 1}, {0.5f, 1}, {0.5f, 1}},
               {{1, 1}, {1, 1}, {1, 1}},
               {{0, 0.5f}, {0, 0.5f}, {0, 0.5f}},
               {{1, 0.5f}, {1, 0.5f}, {1, 0.5f}},
               {{0, 0}, {0, 0}, {0, 0}},
               {{0.5f, 0}, {0.5f, 0}, {0.5f, 0}},
               {{1, 0}, {1, 0}, {1, 0}},
               {{0, 1}, {1, 1}, {0.5f, 1}},
               {{0, 0}, {0, 1}, {0, 0.5f}},
               {{1, 0}, {1, 1}, {1, 0.5f}},
               {{0, 0}, {1, 0}, {0.5f, 0}}};

// Compares the exact type, so a class derived from RectTransform would not be found.
RectTransform* RectTransform::Of(Transform* transform) {
  return transform && &transform->Type() == &Info() ? static_cast<RectTransform*>(transform)
                                                    : nullptr;
}

void RectTransform::Change(Vector2& value, Vector2 next) {
  if (ExactlyEqual()(value, next)) return;
  value = next;
  Arrange();
}

void RectTransform::OnFieldsChanged() {
  // The place is reset as it is read, so it is applied once. Given changes nothing, as its entry
  // equals the defaults.
  const auto [anchorMin, anchorMax, pivot] =
      kPlaces[static_cast<int>(std::exchange(place_, RectPlace::Given))];
  const auto take = [](Vector2& value, Vector2 usual, Vector2 placed) {
    if (ExactlyEqual()(value, usual)) value = placed;
  };
  const Vector2 middle = kPlaces[0].pivot;
  take(anchorMin_, middle, anchorMin);
  take(anchorMax_, middle, anchorMax);
  take(pivot_, middle, pivot);
  // 100 is the default and counts as not said: along a stretched axis it becomes 0, and the
  // rectangle spans exactly from anchor to anchor.
  if (anchorMin.x != anchorMax.x && sizeDelta_.x == 100) sizeDelta_.x = 0;
  if (anchorMin.y != anchorMax.y && sizeDelta_.y == 100) sizeDelta_.y = 0;
  Arrange();
}

// Only the size delta changes, by what is missing. Stretched over a parent 300 wide with a delta
// of -20 it is 280; asking for 200 adds -80, and 300 - 100 is 200.
void RectTransform::SetSize(Axis axis, float size) {
  Vector2 delta = sizeDelta_;
  (axis == Axis::Horizontal ? delta.x : delta.y) +=
      size - (axis == Axis::Horizontal ? size_.x : size_.y);
  SetSizeDelta(delta);
}

void RectTransform::SetSize(Vector2 size) { SetSizeDelta(sizeDelta_ + size - size_); }

std::array<Vector3, 4> RectTransform::WorldCorners() const {
  const Rect rect = GetRect();
  const Vector2 low = rect.Min(), high = rect.Max();
  return {TransformPoint(Vector3(low)), TransformPoint({low.x, high.y}),
          TransformPoint(Vector3(high)), TransformPoint({high.x, low.y})};
}

// On a parent of 400 by 300 with its pivot in the middle, TopLeft gives (0, 1) - (0.5, 0.5),
// scaled to (-200, 150).
Vector2 RectTransform::Reference() const {
  const RectTransform* above = Of(Parent().Get());
  if (!above) return {};
  const Vector2 place =
      anchorMin_ + Vector2::Scale(anchorMax_ - anchorMin_, pivot_) - above->pivot_;
  return Vector2::Scale(place, above->size_);
}

void RectTransform::OnPlaced() { anchoredPosition_ = Vector2(LocalPosition()) - Reference(); }

void RectTransform::Arrange() {
  const RectTransform* above = Of(Parent().Get());
  const Vector2 anchored = anchoredPosition_;
  size_ = sizeDelta_;
  if (above) size_ += Vector2::Scale(anchorMax_ - anchorMin_, above->size_);

  const Vector2 place = Reference() + anchored;
  SetLocalPosition({place.x, place.y, LocalPosition().z});
  anchoredPosition_ = anchored;  // as it was written, without the rounding of the way back

  // Comes last, as the children read this rectangle's new size.
  for (Transform* child : Children())
    if (RectTransform* rectangle = Of(child)) rectangle->Arrange();
}

}  // namespace engine

#include "engine/ui/RectTransform.h"

#include "engine/scene/Describe.h"

namespace engine {

DESCRIBE(RectTransform, FIELDS(anchorMin_, anchorMax_, pivot_, anchoredPosition_, sizeDelta_))

RectTransform* RectTransform::Of(Transform* transform) {
  return transform && &transform->Type() == &Info() ? static_cast<RectTransform*>(transform)
                                                    : nullptr;
}

void RectTransform::Change(Vector2& value, Vector2 next) {
  if (ExactlyEqual()(value, next)) return;
  value = next;
  Arrange();
}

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

  for (Transform* child : Children())
    if (RectTransform* rectangle = Of(child)) rectangle->Arrange();
}

}  // namespace engine

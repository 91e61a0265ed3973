#pragma once

#include <array>

#include "engine/base/Shapes.h"
#include "engine/scene/Transform.h"

namespace engine {

enum class Axis { Horizontal, Vertical };

/// Where something hangs on its parent: at a point of it, all along one edge, or all over it.
enum class RectPlace {
  Given,  ///< as anchors and pivot say
  Fill,
  TopLeft,
  Top,
  TopRight,
  Left,
  Right,
  BottomLeft,
  Bottom,
  BottomRight,
  TopEdge,
  LeftEdge,
  RightEdge,
  BottomEdge,
};

/// The place of something flat: a rectangle that hangs on its parent's rectangle. Its anchors are
/// two corners in there, 0 to 1 from the lower left; where they are apart it stretches along.
/// Lengths are units of its canvas.
///
/// Adding one to an object replaces the plain transform. Data may say `"place": "Bottom"` for both
/// anchors and the pivot; what is said besides holds.
class RectTransform : public Transform {
 public:
  Vector2 AnchorMin() const { return anchorMin_; }
  Vector2 AnchorMax() const { return anchorMax_; }
  /// The point, 0 to 1, that is placed and about which it turns and scales.
  Vector2 Pivot() const { return pivot_; }
  /// From the anchors to the pivot.
  Vector2 AnchoredPosition() const { return anchoredPosition_; }
  /// How much larger it is than the rectangle between its anchors: its size, if they are one point.
  Vector2 SizeDelta() const { return sizeDelta_; }
  void SetAnchorMin(Vector2 anchor) { Change(anchorMin_, anchor); }
  void SetAnchorMax(Vector2 anchor) { Change(anchorMax_, anchor); }
  void SetPivot(Vector2 pivot) { Change(pivot_, pivot); }
  void SetAnchoredPosition(Vector2 position) { Change(anchoredPosition_, position); }
  void SetSizeDelta(Vector2 size) { Change(sizeDelta_, size); }

  /// In its own space, where the pivot is zero.
  Rect GetRect() const { return {Vector2::Scale(size_, pivot_) * -1, size_}; }
  Vector2 Size() const { return size_; }
  float Width() const { return size_.x; }
  float Height() const { return size_.y; }
  /// Makes it so wide or high, whatever its anchors are.
  void SetSize(Axis axis, float size);
  void SetSize(Vector2 size);

  /// Lower left, upper left, upper right, lower right, in the world; pixels on a screen canvas.
  std::array<Vector3, 4> WorldCorners() const;

  /// The rectangle of an object; none when its transform is a plain one.
  static RectTransform* Of(Transform* transform);
  static Ref<RectTransform> Of(const Component& component) { return Of(component.transform); }

 protected:
  void OnPlaced() override;
  void OnParentChanged() override { Arrange(); }
  void OnFieldsChanged() override;

 private:
  void Change(Vector2& value, Vector2 next);
  Vector2 Reference() const;  ///< where an anchored position of zero lies, in the parent's space
  void Arrange();

  Vector2 anchorMin_{0.5f, 0.5f}, anchorMax_{0.5f, 0.5f}, pivot_{0.5f, 0.5f};
  Vector2 anchoredPosition_, sizeDelta_{100, 100};
  Vector2 size_{100, 100};
  RectPlace place_{};  ///< until it has been applied

  TYPE(RectTransform, Transform)
};

}  // namespace engine

#pragma once

#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"

namespace engine {

/// A component that gives rectangles their size and place. All horizontal passes come before the
/// vertical ones. In each, rectangles are fitted to their contents from the innermost outwards, and
/// then groups line up their children from the outermost inwards.
class LayoutController : public Behaviour {
 public:
  virtual void SetLayoutHorizontal() = 0;
  virtual void SetLayoutVertical() = 0;

  TYPE(LayoutController, Behaviour)
};

/// Lines up its active children.
class LayoutGroup : public LayoutController {
 public:
  Vector4 padding;  ///< left, bottom, right, top
  float spacing = 0;
  TextAnchor childAlignment = TextAnchor::UpperLeft;
  // Whether children get the size they would like to have, or keep theirs.
  bool childControlWidth = false, childControlHeight = false;
  // Whether children share what is left over.
  bool childForceExpandWidth = false, childForceExpandHeight = false;
  float settleTime = 0;  ///< seconds to a third of the way, when others come or go; 0 for at once

  void SetLayoutHorizontal() override { Arrange(Axis::Horizontal); }
  void SetLayoutVertical() override { Arrange(Axis::Vertical); }
  /// What its children need, with padding and spacing.
  float PreferredSize(Axis axis) const;

 protected:
  virtual Axis Direction() const = 0;

 private:
  struct Place {
    RectTransform* child;
    float size;
  };
  struct Stand {
    const RectTransform* child;
    float start;
  };

  /// What it has to give to its children, along one axis.
  struct Room {
    float start, size;
    float alignment;  ///< 0 for the left or the top, 1 for the other end
    bool isShared;    ///< among them, to the last bit
  };

  bool Controls(Axis axis) const;
  float Wish(const RectTransform& child, Axis axis) const;
  float Padding(Axis axis) const;
  void Arrange(Axis axis);
  void LineUp(const Room& room);
  void PlaceAcross(const Room& room, Axis axis);
  void Put(RectTransform& child, Axis axis, float start, float size) const;
  float Settle(const RectTransform& child, float start);

  std::vector<Place> places_;         ///< while it arranges them
  std::vector<Stand> stands_, next_;  ///< where its children stood in the last frame, and stand now
  int frame_ = 0;                     ///< in which it did so last
  float part_ = 1;                    ///< of their way, that they go in this one

  TYPE(LayoutGroup, LayoutController)
};

/// Side by side, from the left.
class HorizontalLayoutGroup : public LayoutGroup {
  Axis Direction() const override { return Axis::Horizontal; }
  TYPE(HorizontalLayoutGroup, LayoutGroup)
};

/// One below the other, from the top.
class VerticalLayoutGroup : public LayoutGroup {
  Axis Direction() const override { return Axis::Vertical; }
  TYPE(VerticalLayoutGroup, LayoutGroup)
};

/// Makes its own rectangle as large as its text, image or layout group would like it.
class ContentSizeFitter : public LayoutController {
 public:
  bool fitWidth = false, fitHeight = false;

  void SetLayoutHorizontal() override;
  void SetLayoutVertical() override;

  TYPE(ContentSizeFitter, LayoutController)
};

struct LayoutRebuilder {
  /// Lays out a rectangle and all below it now; their sizes are current when it returns.
  static void ForceRebuildLayoutImmediate(RectTransform& rectangle);
};

/// The size that the contents of a rectangle would like it to have; its own when they have no wish.
float PreferredSize(const RectTransform& rectangle, Axis axis);

}  // namespace engine

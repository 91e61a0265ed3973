#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
class RectTransform;
}  // namespace engine

namespace halvorn {

/// One piece of a stack.
struct RectLayoutItem {
  Ref<RectTransform> rect;
  Ref<RectTransform> heightSource = {};    ///< whose height it takes; none for its own
  Ref<CanvasGroup> visibilitySource = {};  ///< takes room while this is seen; none: while active

  Ref<RectTransform> SizeRect() const { return heightSource ? heightSource : rect; }
  bool IsVisible() const;
  void MatchHeight() const;
  void SetHeight(float height) const;
};

/// Stacks rectangles of different parents, which a layout group can't, and squeezes them evenly
/// where there is too little room. Lengths are canvas units.
class RectLayoutHelper : public Behaviour {
 public:
  Ref<RectTransform> container;  ///< becomes as high as the stack
  std::vector<RectLayoutItem> items;
  std::vector<Ref<RectTransform>> sourceRects;  ///< the short way to write items
  Ref<RectTransform> trailingRect;              ///< follows the stack
  float spacing = 0;
  float trailingOffset = 0;
  float maxHeight = 0;  ///< 0 for no limit
  bool layoutOnStart = false;
  bool centerContainer = false;
  bool stackUpwards = false;

  /// To be called when other items are visible than before.
  void Layout();
  /// Lets all layout groups below a rectangle do their work now.
  static void RebuildRecursive(Ref<RectTransform> rect);

 protected:
  void Start() override;

 private:
  float StackSign() const { return stackUpwards ? 1 : -1; }

  TYPE(RectLayoutHelper, Behaviour)
};

}  // namespace halvorn

/*
 * Lets the fitter size the panel to its contents, one axis at a time, then clamps that axis:
 * contents 620 wide end at 500 with the default limits.
 */
#include "halvorn/hud/PanelSizeClamp.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(PanelSizeClamp, FIELDS(minWidth, maxWidth, minHeight, maxHeight))

void PanelSizeClamp::SetLayoutHorizontal() {
  ContentSizeFitter::SetLayoutHorizontal();
  Clamp(Axis::Horizontal, minWidth, maxWidth);
}

void PanelSizeClamp::SetLayoutVertical() {
  ContentSizeFitter::SetLayoutVertical();
  Clamp(Axis::Vertical, minHeight, maxHeight);
}

void PanelSizeClamp::Clamp(Axis axis, float min, float max) {
  const Ref<RectTransform> panel = RectTransform::Of(*this);
  if (!panel) return;
  // Read before the anchors move, because a stretched panel's size depends on them; SetSize then
  // restores both axes.
  const Vector2 size = panel->Size();
  if (const Ref<Transform> parent = transform->Parent();
      !parent || !parent->GetComponent<LayoutGroup>()) {
    panel->SetAnchorMin({0.5f, 0.5f});
    panel->SetAnchorMax({0.5f, 0.5f});
    panel->SetSize(size);
  }
  panel->SetSize(axis, Mathf::Clamp(axis == Axis::Horizontal ? size.x : size.y, min, max));
}

}  // namespace halvorn

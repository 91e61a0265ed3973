/*
 * Places visible rectangles one after another, down or up from 0, then sizes a container and moves
 * a trailing rectangle to match. Layout first takes over the heights of the sources, then stacks,
 * and stacks a second time with evenly shared heights if the result exceeds maxHeight.
 */
#include "halvorn/menus/pages/RectLayoutHelper.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Layout.h"

namespace halvorn {

RECORD(RectLayoutItem, rect, heightSource, visibilitySource)
DESCRIBE(RectLayoutHelper,
         FIELDS(container, items, sourceRects, trailingRect, spacing, trailingOffset, maxHeight,
                layoutOnStart, centerContainer, stackUpwards),
         CALLS(Layout))

static void SetY(RectTransform& rect, float y) {
  rect.SetAnchoredPosition({rect.AnchoredPosition().x, y});
}

bool RectLayoutItem::IsVisible() const {
  if (!rect) return false;
  // With a visibilitySource only its alpha counts, not whether rect is active.
  return visibilitySource ? visibilitySource->Alpha() > 0 : rect->gameObject->activeSelf();
}

void RectLayoutItem::MatchHeight() const {
  if (heightSource) SetHeight(heightSource->Height());
}

void RectLayoutItem::SetHeight(float height) const { rect->SetSize(Axis::Vertical, height); }

void RectLayoutHelper::Start() {
  // sourceRects count only while items is empty.
  if (items.empty())
    for (const Ref<RectTransform>& rect : sourceRects) items.push_back({.rect = rect});
  if (layoutOnStart) Layout();
}

void RectLayoutHelper::Layout() {
  std::vector<RectLayoutItem> visible;
  std::ranges::copy_if(items, std::back_inserter(visible), &RectLayoutItem::IsVisible);

  const auto stack = [&](float gap) {
    float height = 0;
    for (const RectLayoutItem& item : visible) {
      // No gap before the first item, nor while all items before this one have no height.
      if (height > 0) height += gap;
      SetY(*item.rect, height * StackSign());
      height += item.rect->Height();
    }
    return height;
  };
  for (const RectLayoutItem& item : visible) item.MatchHeight();
  float height = stack(spacing);
  if (maxHeight > 0 && height > maxHeight) {
    const auto count = static_cast<float>(visible.size());
    // With a maxHeight of 100, a spacing of 10 and three items, share is 80 / 3, about 26.7. The
    // first two become 36.7 high and the last 26.7, which makes 100 without gaps. An empty stack
    // has height 0 and never gets here, so count isn't 0.
    const float share = std::max(0.f, (maxHeight - (count - 1) * spacing) / count);
    for (const RectLayoutItem& item : visible)
      item.SetHeight(&item == &visible.back() ? share : share + spacing);  // the gap is theirs now
    height = stack(0);
  }

  if (container) {
    container->SetSize(Axis::Vertical, height);
    if (centerContainer) SetY(*container, height / 2);
  }
  if (trailingRect)
    SetY(*trailingRect, (trailingOffset + height) * StackSign() +
                            (container ? container->AnchoredPosition().y : 0));
}

void RectLayoutHelper::RebuildRecursive(Ref<RectTransform> rect) {
  if (rect && rect->gameObject->activeSelf()) LayoutRebuilder::ForceRebuildLayoutImmediate(*rect);
}

}  // namespace halvorn

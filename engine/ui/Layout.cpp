#include "engine/ui/Layout.h"

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"

namespace engine {

DESCRIBE(LayoutController)
DESCRIBE(LayoutGroup, FIELDS(padding, spacing, childAlignment, childControlWidth,
                             childControlHeight, childForceExpandWidth, childForceExpandHeight))
DESCRIBE(HorizontalLayoutGroup)
DESCRIBE(VerticalLayoutGroup)
DESCRIBE(ContentSizeFitter, FIELDS(fitWidth, fitHeight))

static float Along(Vector2 vector, Axis axis) {
  return axis == Axis::Horizontal ? vector.x : vector.y;
}

static std::vector<RectTransform*> ActiveChildren(const Transform& transform) {
  std::vector<RectTransform*> children;
  for (Transform* child : transform.Children())
    if (RectTransform* rectangle = RectTransform::Of(child);
        rectangle && child->gameObject->activeSelf())
      children.push_back(rectangle);
  return children;
}

float PreferredSize(const RectTransform& rectangle, Axis axis) {
  float size = -1;
  for (Component* component : rectangle.gameObject->Components()) {
    if (const auto* group = QuickCast<LayoutGroup>(*component); group && group->enabled())
      size = Mathf::Max(size, group->PreferredSize(axis));
    else if (const auto* graphic = QuickCast<Graphic>(*component); graphic && graphic->enabled())
      size = Mathf::Max(size, Along(graphic->PreferredSize(), axis));
  }
  return size < 0 ? Along(rectangle.Size(), axis) : size;
}

// ---- Groups ------------------------------------------------------------------------------------

float LayoutGroup::PreferredSize(Axis axis) const {
  const bool isAlong = axis == Direction();
  const bool control = axis == Axis::Horizontal ? childControlWidth : childControlHeight;
  const std::vector<RectTransform*> children = ActiveChildren(*transform);
  float size = 0;
  for (const RectTransform* child : children) {
    const float wish = control ? engine::PreferredSize(*child, axis) : Along(child->Size(), axis);
    size = isAlong ? size + wish : Mathf::Max(size, wish);
  }
  if (isAlong && !children.empty()) size += spacing * static_cast<float>(children.size() - 1);
  return size + (axis == Axis::Horizontal ? padding.x + padding.z : padding.y + padding.w);
}

void LayoutGroup::Arrange(Axis axis) {
  const Ref<RectTransform> rectangle = RectTransform::Of(*this);
  const std::vector<RectTransform*> children = ActiveChildren(*transform);
  if (!rectangle || children.empty()) return;
  const bool isHorizontal = axis == Axis::Horizontal, isAlong = axis == Direction();
  const bool control = isHorizontal ? childControlWidth : childControlHeight;
  const bool expand = isHorizontal ? childForceExpandWidth : childForceExpandHeight;
  const float room = Along(rectangle->Size(), axis) -
                     (isHorizontal ? padding.x + padding.z : padding.y + padding.w);
  const int place = static_cast<int>(childAlignment);
  const float alignment = static_cast<float>(isHorizontal ? place % 3 : place / 3) / 2;

  std::vector<float> sizes;
  float total = isAlong ? spacing * static_cast<float>(children.size() - 1) : 0;
  for (const RectTransform* child : children) {
    sizes.push_back(control ? engine::PreferredSize(*child, axis) : Along(child->Size(), axis));
    total += sizes.back();
  }
  const float spare = room - total;
  const float share = isAlong && expand ? Mathf::Max(spare, 0.0f) / sizes.size() : 0;

  // Distances from the left or the top.
  float pen = isHorizontal ? padding.x : padding.w;
  if (isAlong && !expand) pen += spare * alignment;
  for (std::size_t i = 0; i < children.size(); ++i) {
    RectTransform& child = *children[i];
    float size = sizes[i], start = pen;
    if (!isAlong) {
      if (control) size = expand ? room : Mathf::Min(size, room);
      start += (room - size) * alignment;
    } else if (control) {
      size += share;
    } else {
      start += share * alignment;
    }
    if (isAlong) pen += sizes[i] + share + spacing;

    Vector2 low = child.AnchorMin(), high = child.AnchorMax(), position = child.AnchoredPosition();
    if (isHorizontal) {
      low.x = high.x = 0;
      position.x = start + size * child.Pivot().x;
    } else {
      low.y = high.y = 1;
      position.y = -start - size * (1 - child.Pivot().y);
    }
    child.SetAnchorMin(low);
    child.SetAnchorMax(high);
    if (control) child.SetSize(axis, size);
    child.SetAnchoredPosition(position);
  }
}

// ---- Fitting -----------------------------------------------------------------------------------

void ContentSizeFitter::SetLayoutHorizontal() {
  if (const Ref<RectTransform> rectangle = RectTransform::Of(*this); rectangle && fitWidth)
    rectangle->SetSize(Axis::Horizontal, PreferredSize(*rectangle, Axis::Horizontal));
}

void ContentSizeFitter::SetLayoutVertical() {
  if (const Ref<RectTransform> rectangle = RectTransform::Of(*this); rectangle && fitHeight)
    rectangle->SetSize(Axis::Vertical, PreferredSize(*rectangle, Axis::Vertical));
}

void LayoutRebuilder::ForceRebuildLayoutImmediate(RectTransform& rectangle) {
  if (!rectangle.gameObject->activeSelf()) return;
  const auto groups = rectangle.gameObject->GetComponentsInChildren<LayoutController>();
  const std::vector fitters(groups.rbegin(), groups.rend());
  const auto run = [](const auto& controllers, bool forGroups, auto pass) {
    for (LayoutController& controller : Alive(controllers))
      if (controller.enabled() && forGroups == (QuickCast<LayoutGroup>(controller) != nullptr))
        Log::Guard("SetLayout", &controller, [&] { (controller.*pass)(); });
  };
  for (const auto pass :
       {&LayoutController::SetLayoutHorizontal, &LayoutController::SetLayoutVertical}) {
    run(fitters, false, pass);
    run(groups, true, pass);
  }
}

}  // namespace engine

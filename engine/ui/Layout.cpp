#include "engine/ui/Layout.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/ForEachBelow.h"

namespace engine {

DESCRIBE(LayoutController)
DESCRIBE(LayoutGroup,
         FIELDS(padding, spacing, childAlignment, childControlWidth, childControlHeight,
                childForceExpandWidth, childForceExpandHeight, settleTime))
DESCRIBE(HorizontalLayoutGroup)
DESCRIBE(VerticalLayoutGroup)
DESCRIBE(ContentSizeFitter, FIELDS(fitWidth, fitHeight))

static float Along(Vector2 vector, Axis axis) {
  return axis == Axis::Horizontal ? vector.x : vector.y;
}

template <class Visit>
static void EachActiveChild(const Transform& transform, const Visit& visit) {
  for (Transform* child : transform.Children())
    if (RectTransform* rectangle = RectTransform::Of(child);
        rectangle && child->gameObject->activeSelf())
      visit(*rectangle);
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
  float size = 0;
  bool isFirst = true;
  EachActiveChild(*transform, [&](const RectTransform& child) {
    const float wish = control ? engine::PreferredSize(child, axis) : Along(child.Size(), axis);
    size = isAlong ? size + wish + (isFirst ? 0 : spacing) : Mathf::Max(size, wish);
    isFirst = false;
  });
  return size + (axis == Axis::Horizontal ? padding.x + padding.z : padding.y + padding.w);
}

void LayoutGroup::Arrange(Axis axis) {
  const Ref<RectTransform> rectangle = RectTransform::Of(*this);
  if (!rectangle) return;
  const bool isHorizontal = axis == Axis::Horizontal, isAlong = axis == Direction();
  const bool control = isHorizontal ? childControlWidth : childControlHeight;
  const bool expand = isHorizontal ? childForceExpandWidth : childForceExpandHeight;
  const float room = Along(rectangle->Size(), axis) -
                     (isHorizontal ? padding.x + padding.z : padding.y + padding.w);
  const int place = static_cast<int>(childAlignment);
  const float alignment = static_cast<float>(isHorizontal ? place % 3 : place / 3) / 2;

  places_.clear();
  float total = 0;
  EachActiveChild(*transform, [&](RectTransform& child) {
    const float size = control ? engine::PreferredSize(child, axis) : Along(child.Size(), axis);
    total += size + (isAlong && !places_.empty() ? spacing : 0);
    places_.push_back({&child, size});
  });
  if (places_.empty()) return;
  const float spare = room - total;
  const float share =
      isAlong && expand ? Mathf::Max(spare, 0.0f) / static_cast<float>(places_.size()) : 0;

  if (isAlong && settleTime > 0) {
    const int frames = Time::frameCount - std::exchange(frame_, Time::frameCount);
    part_ = frames > 1 ? 1 : frames == 0 ? 0 : 1 - std::exp(-Time::unscaledDeltaTime / settleTime);
    next_.clear();
  }

  // Distances from the left or the top.
  float pen = isHorizontal ? padding.x : padding.w;
  if (isAlong && !expand) pen += spare * alignment;
  for (const auto& [at, wish] : places_) {
    RectTransform& child = *at;
    float size = wish, start = pen;
    if (!isAlong) {
      if (control) size = expand ? room : Mathf::Min(size, room);
      start += (room - size) * alignment;
    } else if (control) {
      size += share;
    } else {
      start += share * alignment;
    }
    if (isAlong) pen += wish + share + spacing;
    if (isAlong && settleTime > 0) start = Settle(child, start);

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
  if (isAlong && settleTime > 0) std::swap(stands_, next_);
}

/// Who was there before goes to his new place; the others come up there.
float LayoutGroup::Settle(const RectTransform& child, float start) {
  constexpr float kThere = 0.5f;  // canvas units
  const auto stood = std::ranges::find(stands_, &child, &Stand::child);
  if (stood != stands_.end() && std::abs(stood->start - start) > kThere)
    start = Mathf::Lerp(stood->start, start, part_);
  next_.push_back({&child, start});
  return start;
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
  static std::vector<Ref<LayoutController>> kept;
  auto controllers =
      std::exchange(kept, {});  // whoever asks for this meanwhile has a list of his own
  controllers.clear();
  ForEachBelow<LayoutController>(*rectangle.gameObject, [&](LayoutController& controller) {
    controllers.push_back(&controller);
  });
  const auto run = [](LayoutController* controller, bool forGroups, auto pass) {
    if (controller && controller->enabled() &&
        forGroups == (QuickCast<LayoutGroup>(*controller) != nullptr))
      Log::Guard("SetLayout", controller, [&] { (controller->*pass)(); });
  };
  for (const auto pass :
       {&LayoutController::SetLayoutHorizontal, &LayoutController::SetLayoutVertical}) {
    for (std::size_t i = controllers.size(); i-- > 0;) run(controllers[i].Get(), false, pass);
    for (const auto& controller : controllers) run(controller.Get(), true, pass);
  }
  kept = std::move(controllers);
}

}  // namespace engine

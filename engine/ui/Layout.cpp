/*
 * Sizes and places rectangles by the wishes of what they hold. PreferredSize asks the groups and
 * graphics of an object, and a group asks its children in turn, so wishes come up from the leaves.
 * Arrange then collects the active children with their wishes and either lines them up or places
 * each across the line, and both end in Put. ForceRebuildLayoutImmediate runs the controllers
 * below an object, all widths before any height.
 */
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
DESCRIBE(HorizontalLayoutGroup, NEEDS(RectTransform))
DESCRIBE(VerticalLayoutGroup, NEEDS(RectTransform))
DESCRIBE(ContentSizeFitter, FIELDS(fitWidth, fitHeight), NEEDS(RectTransform))

static float Along(Vector2 vector, Axis axis) {
  return axis == Axis::Horizontal ? vector.x : vector.y;
}

template <class Visit>
static void EachActiveChild(const Transform& transform, const Visit& visit) {
  // Children that are switched off or have no rectangle take no room, not even spacing.
  for (Transform* child : transform.Children())
    if (RectTransform* rectangle = RectTransform::Of(child);
        rectangle && child->gameObject->activeSelf())
      visit(*rectangle);
}

// The largest wish of its enabled groups and graphics counts. If all are below 0 or there are
// none, the size it has now stands in.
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

bool LayoutGroup::Controls(Axis axis) const {
  return axis == Axis::Horizontal ? childControlWidth : childControlHeight;
}

// A child whose size the group doesn't control counts as large as it is.
float LayoutGroup::Wish(const RectTransform& child, Axis axis) const {
  return Controls(axis) ? engine::PreferredSize(child, axis) : Along(child.Size(), axis);
}

float LayoutGroup::Padding(Axis axis) const {
  // The order is left, bottom, right, top: Arrange starts from x at the left and from w at the
  // top.
  return axis == Axis::Horizontal ? padding.x + padding.z : padding.y + padding.w;
}

float LayoutGroup::PreferredSize(Axis axis) const {
  const bool isAlong = axis == Direction();
  float size = 0;
  bool isFirst = true;
  EachActiveChild(*transform, [&](const RectTransform& child) {
    const float wish = Wish(child, axis);
    // Children of 50, 30 and 20 with a spacing of 5 wish for 110 along the line, but only 50
    // across it.
    size = isAlong ? size + wish + (isFirst ? 0 : spacing) : Mathf::Max(size, wish);
    isFirst = false;
  });
  return size + Padding(axis);
}

void LayoutGroup::Arrange(Axis axis) {
  const Ref<RectTransform> rectangle = RectTransform::Of(*this);
  if (!rectangle) return;
  places_.clear();
  EachActiveChild(*transform, [&](RectTransform& child) {
    places_.push_back({&child, Wish(child, axis)});
  });
  if (places_.empty()) return;

  const bool isHorizontal = axis == Axis::Horizontal;
  // Numbered as in TextAnchor, three to a row: MiddleRight is 5, so 5 % 3 / 2 gives 1, the right
  // edge, and 5 / 3 / 2 gives 0.5, the middle.
  const int anchor = static_cast<int>(childAlignment);
  const Room room{.start = isHorizontal ? padding.x : padding.w,
                  .size = Along(rectangle->Size(), axis) - Padding(axis),
                  .alignment = static_cast<float>(isHorizontal ? anchor % 3 : anchor / 3) / 2,
                  .isShared = isHorizontal ? childForceExpandWidth : childForceExpandHeight};
  axis == Direction() ? LineUp(room) : PlaceAcross(room, axis);
}

/// One after the other. What is left over goes to the children, or around them.
void LayoutGroup::LineUp(const Room& room) {
  const Axis axis = Direction();
  // Starts one spacing short, as there is one gap fewer than children.
  float total = -spacing;
  for (const Place& place : places_) total += place.size + spacing;
  // Below 0 if they don't fit; then nothing is shared out and they keep their wishes. A room of
  // 200 with wishes of 50 and 30 and a spacing of 10 leaves 110: 55 for each, or, if not shared
  // and centred, 55 before the first.
  const float spare = room.size - total;
  const float share =
      room.isShared ? Mathf::Max(spare, 0.0f) / static_cast<float>(places_.size()) : 0;
  const bool control = Controls(axis), settles = settleTime > 0;
  if (settles) {
    const int frames = Time::frameCount - std::exchange(frame_, Time::frameCount);
    // The part of the way to go now. A second call in the same frame goes no further, and after a
    // gap of frames all jump to their places. Otherwise the exponential makes the pace independent
    // of the frame rate: a frame as long as settleTime covers about 63%.
    part_ = frames > 1 ? 1 : frames == 0 ? 0 : 1 - std::exp(-Time::unscaledDeltaTime / settleTime);
    next_.clear();
  }
  float pen = room.start + (room.isShared ? 0 : spare * room.alignment);
  for (const auto& [child, wish] : places_) {
    // A controlled child grows by its share and fills its slot; another keeps its size and is
    // aligned within the slot.
    const float start = control ? pen : pen + share * room.alignment;
    Put(*child, axis, settles ? Settle(*child, start) : start, control ? wish + share : wish);
    // Goes on from the goal, not from where the child stands while it settles, so its movement
    // doesn't push the next ones.
    pen += wish + share + spacing;
  }
  // Only children of this pass are remembered, so one that left and comes back counts as new.
  if (settles) std::swap(stands_, next_);
}

/// Each by itself.
void LayoutGroup::PlaceAcross(const Room& room, Axis axis) {
  for (const auto& [child, wish] : places_) {
    // Controlled children fill a shared room, or else get their wish as far as the room allows.
    const float size = !Controls(axis) ? wish
                       : room.isShared ? room.size
                                       : Mathf::Min(wish, room.size);
    Put(*child, axis, room.start + (room.size - size) * room.alignment, size);
  }
}

/// `start` is a distance from the left or the top.
void LayoutGroup::Put(RectTransform& child, Axis axis, float start, float size) const {
  // Both anchors go to the left or the top edge, so that the position counts from there to the
  // pivot. With a start of 10, a size of 40 and a pivot of 0.5, x is 30, or y is -30. The other
  // axis keeps its values.
  Vector2 low = child.AnchorMin(), high = child.AnchorMax(), position = child.AnchoredPosition();
  if (axis == Axis::Horizontal) {
    low.x = high.x = 0;
    position.x = start + size * child.Pivot().x;
  } else {
    low.y = high.y = 1;
    position.y = -start - size * (1 - child.Pivot().y);
  }
  child.SetAnchorMin(low);
  child.SetAnchorMax(high);
  if (Controls(axis)) child.SetSize(axis, size);
  child.SetAnchoredPosition(position);
}

/// Who was there before goes to his new place; the others come up there.
float LayoutGroup::Settle(const RectTransform& child, float start) {
  constexpr float kThere = 0.5f;  // canvas units
  const auto stood = std::ranges::find(stands_, &child, &Stand::child);
  // Within half a unit it takes its exact place, since the curve alone would only come nearer and
  // nearer.
  if (stood != stands_.end() && std::abs(stood->start - start) > kThere)
    start = Mathf::Lerp(stood->start, start, part_);
  // Keeps where it was put, not its goal: the next frame goes on from here.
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
  // The list still holds the controllers of the last call; only its memory is wanted.
  controllers.clear();
  ForEachBelow<LayoutController>(*rectangle.gameObject, [&](LayoutController& controller) {
    controllers.push_back(&controller);
  });
  // Asked again right before each turn, as an earlier pass may have switched a controller off.
  const auto run = [](LayoutController* controller, bool forGroups, auto pass) {
    if (controller && controller->enabled() &&
        forGroups == (QuickCast<LayoutGroup>(*controller) != nullptr))
      Log::Guard("SetLayout", controller, [&] { (controller->*pass)(); });
  };
  // Widths come first because the height of a wrapped text follows from its width.
  for (const auto pass :
       {&LayoutController::SetLayoutHorizontal, &LayoutController::SetLayoutVertical}) {
    // Those that aren't groups go first, from the end of the list, so that a group shares out the
    // size its object was just fitted to. Groups follow in list order.
    for (std::size_t i = controllers.size(); i-- > 0;) run(controllers[i].Get(), false, pass);
    for (const auto& controller : controllers) run(controller.Get(), true, pass);
  }
  kept = std::move(controllers);
}

}  // namespace engine

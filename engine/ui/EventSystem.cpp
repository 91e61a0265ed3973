#include "engine/ui/EventSystem.h"

#include <algorithm>

#include "engine/base/Scratch.h"
#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/graphics/Screen.h"
#include "engine/input/Input.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Messenger.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Gui.h"
#include "engine/ui/Selectable.h"

namespace engine {

namespace {

struct Pointer {
  PointerEventData data;
  std::vector<Ref<GameObject>> over;  ///< the object under it and all above that, nearest first
  Ref<GameObject> pressed[3];         ///< got the button's down message
  Ref<GameObject> clicked[3];         ///< gets the click, if the button comes up over it
  Ref<GameObject> dragged;

  // The last press on something that takes clicks, which may be gone since.
  Ref<GameObject> meant;
  std::string meantSeries;
  Vector2 meantPosition;
  float meantTime = -1;  ///< unscaled
};
Static<Pointer> pointer;
Static<Ref<GameObject>> selected;

/// The first object from here up with an enabled component that wants the message.
Ref<GameObject> HandlerOf(Ref<GameObject> object, MessageIndex message) {
  for (Transform* up = object ? object->transform : nullptr; up; up = up->Parent().Get())
    for (const Component* component : up->gameObject->Components())
      if (Messenger::Wants(*component, message) &&
          static_cast<const Behaviour*>(component)->enabled())
        return up->gameObject;
  return {};
}

template <auto Message>
void Send(Ref<GameObject> object, MessageIndex index) {
  if (!object) return;
  const PointerEventData data = pointer->data;  // the message may let others follow
  for (std::size_t i = 0; object && i < object->Components().size(); ++i) {
    Component& component = *object->Components()[i];
    if (object->activeInHierarchy() && Messenger::Wants(component, index) &&
        static_cast<Behaviour&>(component).enabled())
      Messenger::SendTo<Message>(component, index, data);
  }
}

#define SEND(object, message) Send<&Messenger::message>(object, MessageIndex::message)

/// An object and all above it, the nearest first.
std::vector<Ref<GameObject>> PathOf(Ref<GameObject> object) {
  std::vector<Ref<GameObject>> path;
  for (Transform* up = object ? object->transform : nullptr; up; up = up->Parent().Get())
    path.emplace_back(up->gameObject);
  return path;
}

void MoveTo(Ref<GameObject> next) {
  const std::vector<Ref<GameObject>> entered = PathOf(next);
  if (entered == pointer->over) return;
  const std::vector<Ref<GameObject>> left = std::exchange(pointer->over, entered);
  pointer->data.pointerEnter = next;
  for (const Ref<GameObject>& object : left)
    if (std::ranges::find(entered, object) == entered.end()) SEND(object, OnPointerExit);
  for (const Ref<GameObject>& object : entered)
    if (std::ranges::find(left, object) == left.end()) SEND(object, OnPointerEnter);
}

/// Empty for none.
std::string SeriesOf(Ref<GameObject> object) {
  const Ref<Selectable> selectable = object ? object->GetComponent<Selectable>() : nullptr;
  return selectable ? selectable->series : "";
}

/// The other half of a double click isn't for what the first half has brought there.
bool IsMeantForAnother(Ref<GameObject> under) {
  constexpr float kSlip = 0.01f;  // of the screen, as a hand that clicks twice does
  if (!Input::GetMouseButtonDown(0)) return false;
  const Ref<GameObject> clicked = HandlerOf(under, MessageIndex::OnPointerClick);
  const std::string series = SeriesOf(clicked);
  return pointer->meant != clicked && (series.empty() || series != pointer->meantSeries) &&
         Time::unscaledTime - pointer->meantTime < EventSystem::kDoubleClick &&
         Vector2::Distance(pointer->data.position, pointer->meantPosition) <
             kSlip * Screen::height();
}

/// What comes up under a resting pointer isn't entered until he moves or presses.
Ref<GameObject> Reached(Ref<GameObject> under) {
  if (IsMeantForAnother(under)) return {};
  const bool rests = pointer->data.delta == Vector2::Zero && !Input::GetMouseButtonDown(0);
  const bool isNew = std::ranges::find(pointer->over, under) == pointer->over.end();
  return rests && isNew ? nullptr : under;
}

/// Whether the pointer meets what lies on it, as far as this object is asked.
bool IsOpen(const GameObject& object) {
  return std::ranges::none_of(object.GetComponents<CanvasGroup>(), [](const auto& group) {
    return group->enabled() && !group->blocksRaycasts;
  });
}

/// A page may close while something on it is dragged.
void LetGoOfClosed() {
  for (const Ref<GameObject>& object : PathOf(pointer->dragged))
    if (!IsOpen(*object)) return SEND(std::exchange(pointer->dragged, {}), OnEndDrag);
}

void ReadButton(int button) {
  const Ref<GameObject> under = pointer->data.pointerEnter;
  pointer->data.button = button;
  if (Input::GetMouseButtonDown(button)) {
    pointer->pressed[button] = HandlerOf(under, MessageIndex::OnPointerDown);
    pointer->clicked[button] = HandlerOf(under, MessageIndex::OnPointerClick);
    if (button == 0) {
      pointer->dragged = HandlerOf(under, MessageIndex::OnDrag);
      if (pointer->clicked[0]) {
        pointer->meant = pointer->clicked[0];
        pointer->meantSeries = SeriesOf(pointer->meant);
        pointer->meantPosition = pointer->data.position;
        pointer->meantTime = Time::unscaledTime;
      }
    }
    SEND(pointer->pressed[button], OnPointerDown);
    if (button == 0) SEND(pointer->dragged, OnBeginDrag);
  }
  if (button == 0 && pointer->data.delta != Vector2::Zero) SEND(pointer->dragged, OnDrag);
  if (!Input::GetMouseButtonUp(button)) return;
  SEND(std::exchange(pointer->pressed[button], {}), OnPointerUp);
  const Ref<GameObject> clicked = std::exchange(pointer->clicked[button], {});
  if (clicked && clicked == HandlerOf(under, MessageIndex::OnPointerClick))
    SEND(clicked, OnPointerClick);
  if (button == 0) SEND(std::exchange(pointer->dragged, {}), OnEndDrag);
}

/// The last graphic in drawing order that holds the point.
Ref<GameObject> Topmost(const Transform& transform, Vector2 pixel) {
  const GameObject& object = *transform.gameObject;
  if (!object.activeSelf()) return {};
  if (const Ref<Canvas> canvas = object.GetComponent<Canvas>(); canvas && !canvas->enabled())
    return {};
  if (!IsOpen(object)) return {};
  const RectTransform* rectangle = RectTransform::Of(object.transform);
  const bool isInside =
      rectangle && rectangle->GetRect().Contains(ScreenPointToLocalPoint(transform, pixel));
  if (!isInside)
    if (const Ref<RectMask> mask = object.GetComponent<RectMask>(); mask && mask->enabled())
      return {};

  for (std::size_t i = transform.Children().size(); i-- > 0;)
    if (const Ref<GameObject> found = Topmost(*transform.Children()[i], pixel)) return found;
  if (!isInside) return {};
  const Ref<Graphic> graphic = object.GetComponent<Graphic>();
  return graphic && graphic->enabled() && graphic->raycastTarget ? graphic->gameObject : nullptr;
}

}  // namespace

AT_START(Frame::On(Frame::kInput, &EventSystem::Update));

Ref<GameObject> EventSystem::CurrentSelected() { return *selected; }

void EventSystem::SetSelected(Ref<GameObject> object) {
  if (*selected == object) return;
  const Ref<GameObject> before = std::exchange(*selected, object);
  SEND(before, OnDeselect);
  SEND(object, OnSelect);
}

void EventSystem::Submit() { SEND(HandlerOf(*selected, MessageIndex::OnSubmit), OnSubmit); }

void EventSystem::SendEnter(Ref<GameObject> object) { SEND(object, OnPointerEnter); }
void EventSystem::SendExit(Ref<GameObject> object) { SEND(object, OnPointerExit); }
void EventSystem::SendClick(Ref<GameObject> object) { SEND(object, OnPointerClick); }

Ref<GameObject> EventSystem::Raycast(Vector2 pixel) {
  if (GUI::HasPointer()) return {};
  Scratch<std::vector<Canvas*>> canvases;
  Canvas::ListOnScreen(*canvases);
  for (std::size_t i = canvases->size(); i-- > 0;)
    if (const Ref<GameObject> found = Topmost(*(*canvases)[i]->transform, pixel)) return found;
  return {};
}

void EventSystem::Update() {
  const Vector2 position = Input::mousePosition();
  pointer->data.delta = position - pointer->data.position;
  pointer->data.position = position;
  pointer->data.scrollDelta = Input::mouseScrollDelta();
  LetGoOfClosed();
  if (!pointer->dragged)  // which keeps it, wherever the hand slips
    MoveTo(Cursor::IsLocked() ? nullptr : Reached(Raycast(position)));
  for (const int button : {2, 1, 0}) ReadButton(button);  // what is sent by hand is the left
  if (pointer->data.scrollDelta != 0)
    SEND(HandlerOf(pointer->data.pointerEnter, MessageIndex::OnScroll), OnScroll);
  Selectable::RefreshAll();
}

Vector2 ScreenPointToLocalPoint(const Transform& rectangle, Vector2 pixel) {
  return Vector2(rectangle.InverseTransformPoint(Vector3(pixel)));
}

}  // namespace engine

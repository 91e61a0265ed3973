/*
 * Derives the look of pointer-driven controls from a few flags, the selected object and the canvas
 * groups above. Events and RefreshAll lead to Refresh, which compares the current state with the
 * applied one and tints only on a difference. Toggle and Slider add a value each, whose setters
 * update the display first and then raise an event if the value is new.
 */
#include "engine/ui/Selectable.h"

#include <algorithm>

#include "engine/base/Static.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/RectTransform.h"

namespace engine {

ENUM(SelectionState, Normal, Highlighted, Pressed, Selected, Disabled)
RECORD(ColorBlock, normalColor, highlightedColor, pressedColor, selectedColor, disabledColor,
       fadeDuration)
DESCRIBE(Selectable, FIELDS(interactable, colors, targetGraphic, series))
DESCRIBE(Button, FIELDS(onClick))
DESCRIBE(Toggle, FIELDS(graphic, onValueChanged, isOn_), CALLS(SetIsOn))
DESCRIBE(Slider, FIELDS(fillRect, minValue, maxValue, onValueChanged, value_), CALLS(SetValue))

static Static<std::vector<Ref<Selectable>>> active;

void Selectable::Awake() {
  if (!targetGraphic) targetGraphic = GetComponent<Graphic>();
}

// Pointer flags start cleared, so a press from before it was disabled doesn't linger. The first
// tint comes without a fade.
void Selectable::OnEnable() {
  active->push_back(this);
  inside_ = pressed_ = false;
  applied_ = CurrentState();
  ApplyState(applied_, true);
}

void Selectable::OnDisable() { std::erase(*active, Ref<Selectable>(this)); }

bool Selectable::IsInteractable() const {
  return interactable && CanvasGroup::AllowsUse(*gameObject);
}

// The order decides: a selected element under the pointer stays Selected, and a pressed one stays
// Pressed when the pointer leaves it.
SelectionState Selectable::CurrentState() const {
  if (!IsInteractable()) return SelectionState::Disabled;
  if (pressed_) return SelectionState::Pressed;
  if (EventSystem::CurrentSelected() == Ref<GameObject>(gameObject))
    return SelectionState::Selected;
  return inside_ ? SelectionState::Highlighted : SelectionState::Normal;
}

void Selectable::ApplyState(SelectionState state, bool instant) {
  if (!targetGraphic) return;
  // In the order of SelectionState, which is the index below.
  const Color tints[] = {colors.normalColor, colors.highlightedColor, colors.pressedColor,
                         colors.selectedColor, colors.disabledColor};
  targetGraphic->CrossFadeColor(tints[static_cast<int>(state)], instant ? 0 : colors.fadeDuration);
}

void Selectable::OnPointerDown(const PointerEventData& event) {
  if (event.button == 0) SetPointer(inside_, true);
}
void Selectable::OnPointerUp(const PointerEventData& event) {
  if (event.button == 0) SetPointer(inside_, false);
}

void Selectable::SetPointer(bool inside, bool pressed) {
  inside_ = inside;
  pressed_ = pressed;
  Refresh();
}

void Selectable::Refresh() {
  // While it is off nothing is applied; OnEnable catches up.
  if (!isActiveAndEnabled()) return;
  const SelectionState state = CurrentState();
  if (state == applied_) return;
  applied_ = state;  // first: what follows may change other elements, and this one again
  ApplyState(state, false);
}

void Selectable::RefreshAll() {
  // A copy, because ApplyState may enable or disable selectables, which changes the active list
  // during the loop.
  const std::vector<Ref<Selectable>> all = *active;
  for (Selectable& selectable : Alive(all)) selectable.Refresh();
}

// ---- Buttons -----------------------------------------------------------------------------------

void Button::Click() {
  if (isActiveAndEnabled() && IsInteractable()) onClick.Invoke();
}

void Button::OnPointerClick(const PointerEventData& event) {
  if (event.button == 0) Click();
}

void Toggle::SetIsOn(bool on) {
  // Shown even if the value is the same, so that OnFieldsChanged can bring the mark up to date
  // without raising the event.
  if (graphic) graphic->CrossFadeColor(Color(1, 1, 1, on ? 1 : 0), 0);
  if (isOn_ == on) return;
  // Stored before the event, so listeners read the new value, and setting it again from there ends
  // above.
  isOn_ = on;
  onValueChanged.Invoke();
}

void Toggle::OnPointerClick(const PointerEventData& event) {
  if (event.button == 0 && isActiveAndEnabled() && IsInteractable()) SetIsOn(!isOn_);
}

void Toggle::OnFieldsChanged() { SetIsOn(isOn_); }

void Slider::SetValue(float value) {
  value = Mathf::Clamp(value, minValue, maxValue);
  const bool isNew = value != value_;
  value_ = value;
  // Also for an unchanged value, as the limits may have moved.
  ShowValue();
  if (isNew) onValueChanged.Invoke();
}

// With limits 0 and 10, a value of 4 puts the right anchor at 0.4 of the parent's width.
void Slider::ShowValue() {
  if (!fillRect) return;
  fillRect->SetAnchorMax({Mathf::InverseLerp(minValue, maxValue, value_), fillRect->AnchorMax().y});
}

// Clamps what was read in without raising the event.
void Slider::OnFieldsChanged() {
  value_ = Mathf::Clamp(value_, minValue, maxValue);
  ShowValue();
}

void Slider::OnPointerDown(const PointerEventData& event) {
  Selectable::OnPointerDown(event);
  if (event.button == 0) OnDrag(event);
}

void Slider::OnDrag(const PointerEventData& event) {
  const Ref<RectTransform> rectangle = RectTransform::Of(*this);
  if (!rectangle || !isActiveAndEnabled() || !IsInteractable()) return;
  const Rect rect = rectangle->GetRect();
  // The left edge is negative unless the pivot lies there. At 200 wide with a middle pivot it is
  // -100, so a pointer at 50 gives 0.75, or 7.5 between 0 and 10.
  const float part = (ScreenPointToLocalPoint(*rectangle, event.position).x - rect.x) / rect.width;
  SetValue(Mathf::Lerp(minValue, maxValue, part));
}

}  // namespace engine

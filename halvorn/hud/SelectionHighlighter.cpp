/*
 * Copies a button's state colours onto further graphics as pointer and selection events arrive.
 * Entering highlights, pressing shows the pressed colour, and leaving or releasing falls back to
 * whether the object is selected. The button must sit on the same object, since Awake looks it up
 * there.
 */
#include "halvorn/hud/SelectionHighlighter.h"

#include "engine/scene/Describe.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Selectable.h"

namespace halvorn {

DESCRIBE(SelectionHighlighter, FIELDS(graphics),
         CALLS(ShowHighlighted, ShowNormal, ShowPressed, Refresh))

void SelectionHighlighter::Awake() { button_ = GetComponent<Button>(); }

void SelectionHighlighter::ShowHighlighted() {
  if (button_->IsInteractable()) SetColour(button_->colors.highlightedColor);
}
void SelectionHighlighter::ShowNormal() { SetColour(button_->colors.normalColor); }
void SelectionHighlighter::ShowPressed() { SetColour(button_->colors.pressedColor); }

void SelectionHighlighter::OnPointerEnter(const PointerEventData&) {
  isPointedAt_ = true;
  ShowHighlighted();
}
void SelectionHighlighter::OnPointerExit(const PointerEventData&) {
  isPointedAt_ = false;
  Refresh();
}

void SelectionHighlighter::OnPointerDown(const PointerEventData& event) {
  if (event.button == 0 && button_->IsInteractable()) ShowPressed();
}

/// He may click once more.
void SelectionHighlighter::OnPointerUp(const PointerEventData&) {
  // Comes first because ShowHighlighted does nothing on a button that can't be used, which would
  // otherwise keep the pressed colour.
  Refresh();
  if (isPointedAt_) ShowHighlighted();
}

void SelectionHighlighter::Refresh() {
  // A selected button stays highlighted after the pointer has left.
  const bool isSelected = EventSystem::CurrentSelected() == gameObject;
  SetColour(isSelected ? button_->colors.highlightedColor : button_->colors.normalColor);
}

void SelectionHighlighter::SetColour(Color colour) {
  for (Graphic& graphic : Alive(graphics)) graphic.color = colour;
}

}  // namespace halvorn

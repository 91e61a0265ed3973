#include "halvorn/menus/options/SelectableElement.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SelectableElement)

void SelectableElement::Initialise() {}
void SelectableElement::ApplyState(SelectionState, bool) {}
void SelectableElement::SelectWithCue(SelectableElement&) {}
void SelectableElement::Deselect() {}
void SelectableElement::Press() {}
void SelectableElement::PlayCue() {}
void SelectableElement::PlayCueIfRecent() {}
void SelectableElement::SetHighlightSprite() {}
void SelectableElement::SetNormalSprite() {}
void SelectableElement::Awake() {}

}  // namespace halvorn

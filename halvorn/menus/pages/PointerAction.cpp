/*
 * Turns pointer presses into a held input action, and selects a panel on entering or pressing.
 */
#include "halvorn/menus/pages/PointerAction.h"

#include "engine/scene/Describe.h"
#include "engine/ui/EventSystem.h"
#include "halvorn/menus/shop/PanelLookupHelper.h"
#include "halvorn/platform/sound/SoundLibrary.h"

namespace halvorn {

DESCRIBE(PointerAction, FIELDS(action, panel))

void PointerAction::Choose() {
  const auto chosen = panel ? panel : GetComponent<PanelLookupHelper>();
  // A panel that is already selected stays as it is, without a second cue.
  if (!chosen || chosen->IsSelected()) return;
  chosen->Select();
  SoundLibrary::PlayOptionCue();
}

void PointerAction::OnPointerDown(const PointerEventData& event) {
  if (event.button != 0) return;
  Choose();
  isDown_ = true;
  InputManager::HoldByPointer(action, true);
}

void PointerAction::Release() {
  // The flag lets a press end only once, though both pointer up and disabling come here.
  if (std::exchange(isDown_, false)) InputManager::HoldByPointer(action, false);
}

}  // namespace halvorn

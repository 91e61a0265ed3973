/*
 * Offers one of the player's slots for the item of the item panel and equips it there. SetSlot has
 * to come first: it ties the button to a slot, writes name and key and starts a short pause. After
 * that, Update turns a press of the slot's own key into a press of the element, as long as the
 * panel is current and unlocked. Choose does the exchange, and ShowKey decides each frame whether
 * the key is shown.
 */
#include "halvorn/menus/options/EquipSlotButton.h"

#include <algorithm>

#include "engine/base/Language.h"
#include "engine/base/Time.h"
#include "engine/input/ControllerMap.h"
#include "engine/input/Input.h"
#include "engine/input/InputPlayer.h"
#include "engine/scene/Describe.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Label.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/panels/IconTextGroup.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/menus/pages/ItemInfoPanel.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

DESCRIBE(EquipSlotButton, FIELDS(slotIcon, glyph), CALLS(Choose))

void EquipSlotButton::SetSlot(Ref<WeaponController> slot) {
  slot_ = slot;
  slotIcon->SetIcon(slot->heldItem);
  const int kind = static_cast<int>(slot->kind);
  // Counts from Weapon1, so that Weapon1 reads as 1 and the kind after it as 2, whatever number
  // the enum starts with.
  label->text = slot->kind == WeaponSlotKind::Gadget
                    ? Localizer::Translate("Gadget", kHudTexts)
                    : Format(Localizer::Translate("Weapon {0}", kHudTexts),
                             kind - static_cast<int>(WeaponSlotKind::Weapon1) + 1);
  glyph->SetAction(std::string(InputManager::SpecialElementName(kind)));
  ShowKey();
  constexpr float kPause = 0.4f;  // seconds; he may have been about to fire
  // In unscaled time, so that the pause also ends while the game's time stands still.
  readyTime_ = Time::unscaledTime + kPause;
}

/// He fires with what confirms or leads through lists: here it does only that.
static bool IsOfPages(const ElementMap& key) {
  // Compares the physical key, not the action: one key may be bound to several actions in the same
  // map.
  return std::ranges::any_of(key.controllerMap->ElementMaps(), [&](const auto& it) {
    const std::string& action = it->action.name;
    return it->element == key.element &&
           (action == "Confirm" || action == "SelectUp" || action == "SelectDown");
  });
}

/// The left mouse button clicks at what it points at instead: it stands only there.
void EquipSlotButton::ShowKey() const {
  const auto key = InputManager::FindActionElementMapForActiveController(glyph->actionName);
  const bool isClick = key && key->elementName == "Left Mouse Button";
  // Without a key the glyph is shown all the same; a key that also works the page hides it, as
  // Update doesn't let that one choose.
  glyph->gameObject->SetActive(isClick ? EventSystem::Raycast(Input::mousePosition()) == gameObject
                                       : !key || !IsOfPages(*key));
}

void EquipSlotButton::Update() {
  OptionBase::Update();
  ShowKey();
  const auto page = GetComponentInParent<ItemInfoPanel>();
  const bool isOpen = page && page->IsCurrent() && !page->IsSelectionLocked();
  if (!isOpen || !slot_ || Time::unscaledTime < readyTime_) return;
  // With the left mouse button bound to the slot, a click anywhere on the page would otherwise
  // choose this one.
  if (Input::GetMouseButton(0) || InputManager::IsConsoleOpen()) return;
  using enum InputActionId;
  for (const InputActionId ofPage : {Confirm, NavigateUp, NavigateDown})
    if (InputManager::GetButtonDown(ofPage)) return;
  const auto action = InputManager::SpecialElementName(static_cast<int>(slot_->kind));
  if (InputManager::Player()->GetButtonDown(action)) element_->Press();
}

void EquipSlotButton::Choose() {
  // Copied before onChosen runs, so that nothing the listeners do to Current changes what gets
  // equipped.
  const Ref<ContentDefinition> item = *ItemInfoPanel::Current;
  onChosen();
  const auto player = PlayerCharacter::Instance();
  // Worked out while the slot still holds its old item; PutAway and Equip change that. If the item
  // is in there already, it isn't put away first.
  const float amount = player->AmountWith(item, slot_);
  if (slot_->heldItem != item) player->PutAway(*slot_);
  slot_->Equip(item, amount);
  ShowNotice(Format(Localizer::Translate("{0} is ready", kHudTexts), item->DisplayName()));
}

}  // namespace halvorn

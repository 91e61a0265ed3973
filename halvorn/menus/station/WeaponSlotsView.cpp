/*
 * Fills a row of slots with preview models, either of the weapons in the player's equip slots or
 * of those a character starts with. Both go through Show once per slot, which replaces whatever
 * the slot held.
 */
#include "halvorn/menus/station/WeaponSlotsView.h"

#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/objects/HierarchyUtility.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

DESCRIBE(WeaponSlotsView, FIELDS(slots))

void WeaponSlotsView::Show(int place, Ref<WeaponItem> weapon) {
  const Ref<Transform> slot = slots.at(place);
  // Cleared before the test, so that a null weapon or one without a view model leaves the slot
  // empty.
  HierarchyUtility::DestroyChildren(*slot);
  if (!weapon || !weapon->viewModelPrefab) return;
  const auto model = Object::Instantiate(weapon->viewModelPrefab, slot);
  if (const auto view = model->GetComponent<ItemViewModel>()) view->ShowForPreview();
  SceneObjectUtility::SetLayerRecursive(model, 0);
  weapon->TintRenderers(*model);
}

void WeaponSlotsView::ShowEquipped() {
  const auto player = PlayerCharacter::Instance();
  for (int i = 0; i < static_cast<int>(slots.size()); ++i) {
    const auto holder = player->GetEquipSlot(i);
    Show(i, holder ? holder->HeldWeapon() : Ref<WeaponItem>());
  }
}

void WeaponSlotsView::ShowSet(Ref<ContentCatalog> character) {
  const auto& items = character->startingItems;
  // Counts slots, not items: with four slots and two items, places 2 and 3 are emptied; a fifth
  // item would be left out.
  for (int i = 0; i < static_cast<int>(slots.size()); ++i)
    Show(i, i < static_cast<int>(items.size()) ? items[i] : Ref<WeaponItem>());
}

}  // namespace halvorn

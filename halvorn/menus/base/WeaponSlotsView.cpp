/*
 * Shows weapons as models in slots, either what the player holds or what a character starts with.
 * Both ways call `FillSlot` for every slot, passing none where there is no weapon, so that models
 * from an earlier showing disappear.
 */
#include "halvorn/menus/base/WeaponSlotsView.h"

#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

DESCRIBE(WeaponSlotsView, FIELDS(slots))

void WeaponSlotsView::FillSlot(Ref<Transform> slot, Ref<WeaponItem> weapon) {
  // Comes before the check below, so that a slot without a weapon is emptied too.
  for (Transform* model : slot->Children()) Object::Destroy(model->gameObject);
  if (!weapon || !weapon->viewModelPrefab) return;
  const auto model = Object::Instantiate(weapon->viewModelPrefab, slot);
  SceneObjectUtility::SetLayerRecursive(model, 0);
  weapon->TintRenderers(*model);
}

void WeaponSlotsView::ShowEquipped() {
  const auto player = PlayerCharacter::Instance();
  for (std::size_t i = 0; i < slots.size(); ++i) {
    const auto holder = player->GetEquipSlot(static_cast<int>(i));
    FillSlot(slots[i], holder ? holder->HeldWeapon() : Ref<WeaponItem>());
  }
}

void WeaponSlotsView::ShowSet(Ref<ContentCatalog> character) {
  const auto& items = character->startingItems;
  // Runs over the slots, not the items: with four slots and two items the last two are emptied,
  // and items beyond the slots aren't shown.
  for (std::size_t i = 0; i < slots.size(); ++i)
    FillSlot(slots[i], i < items.size() ? items[i] : Ref<WeaponItem>());
}

}  // namespace halvorn

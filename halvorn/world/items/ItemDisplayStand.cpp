#include "halvorn/world/items/ItemDisplayStand.h"

#include "engine/graphics/Renderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/run/StatModifierDefinition.h"

namespace halvorn {

DESCRIBE(ItemDisplayStand, FIELDS(kind, modelParent, placeholder, removeOnTake, colourRenderer,
                                  idleColour, usedColour, materialRoot, usedMaterial))

void ItemDisplayStand::Awake() { AnimatedSwitchable::Awake(); }
void ItemDisplayStand::Start() {}

Ref<ContentDefinition> ItemDisplayStand::GetShownItem() const {
  if (weapon) return weapon;
  return statItem;
}
void ItemDisplayStand::PopulateAll() {}
void ItemDisplayStand::RollItem() {}
void ItemDisplayStand::ShowItem(Ref<WeaponItem> item) { weapon = item; }
void ItemDisplayStand::ShowStatItem(Ref<StatModifierDefinition> item) { statItem = item; }
void ItemDisplayStand::ResetVisible() { used = false; }
std::string ItemDisplayStand::GetPromptText() const { return {}; }
void ItemDisplayStand::Use() {}

}  // namespace halvorn

#include "halvorn/menus/options/EquipSlotButton.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(EquipSlotButton)

void EquipSlotButton::SetSlot(Ref<WeaponController>) {}
void EquipSlotButton::Choose() {}

}  // namespace halvorn

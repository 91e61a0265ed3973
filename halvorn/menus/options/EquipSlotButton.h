#pragma once

#include "engine/base/Delegate.h"
#include "halvorn/menus/options/OptionBase.h"

namespace halvorn {

class IconTextGroup;
class WeaponController;

/// Puts the item of the item panel into one of the player's slots.
class EquipSlotButton : public OptionBase {
 public:
  Ref<IconTextGroup> slotIcon;  ///< what is in there now
  Delegate<void()> onChosen;

  void SetSlot(Ref<WeaponController> slot);
  void Choose();

 private:
  Ref<WeaponController> slot_;

  TYPE(EquipSlotButton, OptionBase)
};

}  // namespace halvorn

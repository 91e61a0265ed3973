#pragma once

#include "engine/base/Delegate.h"
#include "halvorn/menus/options/OptionBase.h"

namespace halvorn {

class BindingGlyph;
class IconTextGroup;
class WeaponController;

/// Puts the item of the item panel into one of the player's slots.
class EquipSlotButton : public OptionBase {
 public:
  Ref<IconTextGroup> slotIcon;  ///< what is in there now
  Ref<BindingGlyph> glyph;      ///< the button that uses it
  Delegate<void()> onChosen;

  void SetSlot(Ref<WeaponController> slot);
  void Choose();

 protected:
  void Update() override;

 private:
  void ShowKey() const;

  Ref<WeaponController> slot_;
  float readyTime_ = 0;  ///< from when on the button that uses it chooses it, too

  TYPE(EquipSlotButton, OptionBase)
};

}  // namespace halvorn

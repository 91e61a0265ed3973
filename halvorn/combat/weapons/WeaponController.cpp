#include "halvorn/combat/weapons/WeaponController.h"

#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/InterfaceTargetBinding.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/run/StatModifierDefinition.h"

namespace halvorn {

ENUM(WeaponSlotKind, Unassigned, Weapon1, Weapon2, Weapon3, Weapon4, Gadget, Carried)
DESCRIBE(WeaponController, FIELDS(kind, heldItem, firePoint, fireBinding, fireActionName,
                                  randomModelOrder, keepOwnerCollisions))

template <class T>
static Ref<T> As(Ref<ContentDefinition> item) {
  return dynamic_cast<T*>(item.Get());
}
static bool IsNothing(Ref<ContentDefinition> item) { return !item || item->HasKind(); }

Ref<WeaponItem> WeaponController::HeldWeapon() const { return As<WeaponItem>(heldItem); }
Ref<StatModifierDefinition> WeaponController::HeldGadget() const {
  return As<StatModifierDefinition>(heldItem);
}
Ref<PlayerModifierAsset> WeaponController::HeldTool() const {
  return As<PlayerModifierAsset>(heldItem);
}
bool WeaponController::IsHoldingNothing() const { return IsNothing(heldItem); }
bool WeaponController::IsWeaponEmpty() const { return IsNothing(HeldWeapon()); }
bool WeaponController::IsGadgetEmpty() const { return IsNothing(HeldGadget()); }
bool WeaponController::IsToolEmpty() const { return IsNothing(HeldTool()); }

void WeaponController::Equip(Ref<ContentDefinition>, float) {}
void WeaponController::EquipPrimary(Ref<WeaponItem>, float) {}
void WeaponController::EquipSecondary(Ref<StatModifierDefinition>, float) {}
void WeaponController::SetAmmo(float value) { ammo = value; }
void WeaponController::SetAmmoFromItem() {}
void WeaponController::ReportHeldItem() const {}
bool WeaponController::TryFire(bool) { return false; }
void WeaponController::PressTrigger() {}
void WeaponController::HoldTrigger() {}
void WeaponController::ReleaseTrigger() {}
bool WeaponController::IsFirePressed() const { return false; }
bool WeaponController::IsFireHeld() const { return false; }
bool WeaponController::IsFireReleased() const { return false; }
void WeaponController::AddFiredListener(const Delegate<void()>&) {}
void WeaponController::AddVolleyReadyListener(const Delegate<void()>&) {}
void WeaponController::ResetVolley() {}
void WeaponController::UpdateSpread() {}
void WeaponController::SpawnHeldModel() {}
void WeaponController::SpawnFiringObject() {}
void WeaponController::RebuildModel() {}
bool WeaponController::RemoveModel(Ref<ItemViewModel>) { return false; }
int WeaponController::EntryCount() const { return 0; }
bool WeaponController::IsModelVisible() const { return false; }
bool WeaponController::HasAttachedEffect() const { return false; }
bool WeaponController::ItemShowsAmmo() const { return false; }
void WeaponController::RefreshHud() {}
void WeaponController::RefreshHudIfAmmoChanged() {}
const TuningEntry* WeaponController::FindTuningEntry(std::string_view name) {
  return GameSettings::Instance()->FindEntry(name);
}
Vector3 WeaponController::ViewToWorldPoint(Vector3 point) { return point; }

}  // namespace halvorn

#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Delegate.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

class ContentDefinition;
class FirstPersonWeaponShooter;
class HeldPhysicsObject;
class InterfaceTargetBinding;
class ItemViewModel;
class PlayerModifierAsset;
class StatModifierDefinition;
class StunnableBody;
class WeaponHudPanel;
class WeaponItem;
struct TuningEntry;

/// Where the player carries something. The numbers stand in saved games.
enum class WeaponSlotKind : int {
  Unassigned = 0,  ///< somebody else's, who fires by himself
  Weapon1 = 5,
  Weapon2 = 6,
  Weapon3 = 7,
  Weapon4 = 8,
  Gadget = 9,
  Carried = 17
};

/// Holds one item and uses it: a weapon slot, the gadget slot, the gun of a machine. Every shot in
/// the game leaves through TryFire.
///
/// A salvo is what one pull of the trigger fires; a volley is what a weapon fires until it rests.
class WeaponController : public Behaviour {
 public:
  WeaponSlotKind kind = WeaponSlotKind::Unassigned;
  Ref<ContentDefinition> heldItem;          ///< a weapon, a gadget or a tool
  Ref<Transform> firePoint;                 ///< shots leave here, forwards
  Ref<FirstPersonWeaponShooter> weaponRig;  ///< the player's weapon in the picture; may be none
  Ref<InterfaceTargetBinding> fireBinding;  ///< told of each shot
  std::string fireActionName;               ///< the button
  std::vector<Ref<ItemViewModel>> modelPrefabs;  ///< fire by turns; not the player's
  bool randomModelOrder = false;
  bool keepOwnerCollisions = false;  ///< its shots can hit its owner

  float ammo = 0;        ///< or charges of a gadget
  float loadedAmmo = 0;  ///< the part of it in the magazine
  float maxAmmo = 0;
  float nextFireTime = 0;  ///< before that the trigger does nothing; game time, as all here
  float lastFireTime = 0;
  bool triggerHeld = false;           ///< in this frame
  bool scriptTriggerHeld = false;     ///< as if the player held the button
  Ref<StunnableBody> ownerBody;       ///< who fires; found by itself
  Ref<Transform> muzzlePoint;         ///< of the model in the hand
  Ref<HeldPhysicsObject> heldObject;  ///< what it has seized; the next shot throws it
  Ref<WeaponHudPanel> hudPanel;
  Ref<GameObject> lastShot;

  // What it holds. An item of the empty kind counts as none.
  Ref<WeaponItem> HeldWeapon() const;
  Ref<StatModifierDefinition> HeldGadget() const;
  Ref<PlayerModifierAsset> HeldTool() const;
  bool HasNoItem() const { return !heldItem; }
  bool IsHoldingNothing() const;
  bool IsWeaponEmpty() const;
  bool IsGadgetEmpty() const;
  bool IsToolEmpty() const;
  bool IsWeaponMode() const {
    return kind >= WeaponSlotKind::Weapon1 && kind <= WeaponSlotKind::Weapon4;
  }
  bool IsGadgetSlot() const { return kind == WeaponSlotKind::Gadget; }
  bool IsUnassigned() const { return kind == WeaponSlotKind::Unassigned; }

  /// Takes any item in place of the last one; none leaves the hand or the slot empty. -1 is the
  /// ammunition that the item comes with.
  void Equip(Ref<ContentDefinition> item, float ammo = -1);
  void EquipPrimary(Ref<WeaponItem> weapon, float ammo = -1);
  void EquipSecondary(Ref<StatModifierDefinition> gadget, float ammo = -1);
  void SetAmmo(float ammo);
  void SetAmmoFromItem();
  void ReportHeldItem() const;  ///< to the run's record

  /// Fires once, if it may; `followUp` is a further shot of a salvo, for which there is no wait.
  /// True when the pull did something, and be it a click.
  bool TryFire(bool followUp = false);

  // The trigger, as the player's button or a script works it.
  void PressTrigger();
  void HoldTrigger();  ///< in each frame
  void ReleaseTrigger();
  bool IsFirePressed() const;
  bool IsFireHeld() const;
  bool IsFireReleased() const;

  void AddFiredListener(const Delegate<void()>& callback);        ///< after each shot
  void AddVolleyReadyListener(const Delegate<void()>& callback);  ///< when its rest has ended
  void ResetVolley();                                             ///< as if it had rested
  void UpdateSpread();  ///< warms up by a frame of firing; TryFire does it, too

  // The models in the picture.
  void SpawnHeldModel();
  void SpawnFiringObject();
  void RebuildModel();
  bool RemoveModel(Ref<ItemViewModel> model);  ///< whether it was there
  int EntryCount() const;                      ///< of models that fire by turns
  Ref<ItemViewModel> Model() const { return model_; }
  bool IsModelVisible() const;  ///< the object that is seen while it fires
  bool HasAttachedEffect() const;

  // The panel that shows it.
  bool ItemShowsAmmo() const;
  void RefreshHud();
  void RefreshHudIfAmmoChanged();

  static const TuningEntry* FindTuningEntry(std::string_view name);
  /// Where something before the weapon's own camera is seen in the world.
  static Vector3 ViewToWorldPoint(Vector3 point);

 private:
  Ref<ItemViewModel> model_;

  TYPE(WeaponController, Behaviour)
};

}  // namespace halvorn

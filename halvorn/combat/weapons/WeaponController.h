#pragma once

#include <string>
#include <vector>

#include "engine/base/Listeners.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/combat/weapons/EarlyClick.h"
#include "halvorn/combat/weapons/FiringHeat.h"
#include "halvorn/combat/weapons/MuzzleGlow.h"
#include "halvorn/combat/weapons/Volley.h"
#include "halvorn/util/pools/PooledObject.h"

namespace engine {
class Label;
}

namespace halvorn {

class ContactZoneDriver;
class ContentDefinition;
class FirstPersonWeaponShooter;
class HeldPhysicsObject;
class InterfaceTargetBinding;
class ItemViewModel;
class PlayerCharacter;
class PlayerModifierAsset;
class Projectile;
class ReturningThrownWeapon;
class StatModifierDefinition;
class StunnableBody;
class WeaponHudPanel;
class WeaponItem;

/// Where the player carries something. The numbers stand in saved games.
enum class WeaponSlotKind : int {
  Unassigned = 0,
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
  WeaponSlotKind kind = WeaponSlotKind::Unassigned;  ///< machines use Weapon1
  Ref<ContentDefinition> heldItem;                   ///< a weapon, a gadget or a tool
  Ref<Transform> firePoint;                          ///< shots leave here, forwards
  Ref<FirstPersonWeaponShooter> weaponRig;           ///< holds it before the player's eye
  Ref<InterfaceTargetBinding> fireBinding;           ///< told of each shot
  std::string fireActionName;                        ///< the player's button
  std::vector<Ref<ItemViewModel>> modelPrefabs;      ///< of a machine; they fire by turns
  bool randomModelOrder = false;
  bool keepOwnerCollisions = false;  ///< its shots can hit who fires it
  Vector2 sweep{0, 1};  ///< pitch and yaw of a fan that swings; from 0, 0 it goes through the aim

  float ammo = 0;        ///< or charges of a gadget
  float loadedAmmo = 0;  ///< the part of it in the magazine
  float maxAmmo = 0;
  float nextFireTime = 0;  ///< before that the trigger does nothing; game time, as the next one
  float lastFireTime = 0;
  bool ranOut = false;                ///< empty because its gadget is used up, not put away
  bool triggerHeld = false;           ///< in this frame
  bool scriptTriggerHeld = false;     ///< as if the player held the button
  Ref<StunnableBody> ownerBody;       ///< who fires; found by itself
  Ref<Transform> muzzlePoint;         ///< of the model in the hand
  Ref<WeaponHudPanel> hudPanel;       ///< shows it; may be none
  Ref<HeldPhysicsObject> heldObject;  ///< seized by its beam; the next shot throws it

  // What it holds. An item of the empty kind counts as none.
  Ref<WeaponItem> HeldWeapon() const;
  Ref<StatModifierDefinition> HeldGadget() const;
  Ref<PlayerModifierAsset> HeldTool() const;
  bool HasNoItem() const { return !heldItem; }
  bool IsHoldingNothing() const;
  bool IsFree() const;  ///< or what it holds is used up
  bool IsWeaponEmpty() const;
  bool IsGadgetEmpty() const;
  bool IsToolEmpty() const;
  bool IsWeaponMode() const {
    return kind >= WeaponSlotKind::Weapon1 && kind <= WeaponSlotKind::Weapon4;
  }
  bool IsInLeftHand() const {
    return kind == WeaponSlotKind::Weapon2 || kind == WeaponSlotKind::Weapon3;
  }
  Ref<PlayerCharacter> HoldingPlayer() const;  ///< none where a machine holds it

  /// Takes any item in place of the last one; none leaves the hand or the slot empty. -1 is the
  /// ammunition that the item comes with.
  void Equip(Ref<ContentDefinition> item, float ammo = -1);
  void EquipPrimary(Ref<WeaponItem> weapon, float ammo = -1);
  void EquipSecondary(Ref<StatModifierDefinition> gadget, float ammo = -1);
  void SetAmmo(float ammo);
  void ReportHeldItem() const;  ///< to the run's record

  /// Where its next shot would begin and point: at what the player looks at, or ahead.
  struct AimLine {
    Vector3 start;
    Quaternion rotation;
  };
  AimLine Aim() const;

  /// Fires once, if it may. A `followUp` doesn't wait for the time between two shots. True when the
  /// pull did something, and be it a click.
  bool TryFire(bool followUp = false);

  // The trigger, as the player's button or a script works it.
  void PressTrigger();
  void HoldTrigger();  ///< in each frame
  void ReleaseTrigger();
  void DropTrigger();  ///< his hand is needed elsewhere: what he holds back doesn't fly
  void EndSound();     ///< of all that lasts as long as it fires

  void AddFiredListener(Delegate<void()> callback) { fired_.Add(callback); }
  /// When it has rested after a volley.
  void AddVolleyReadyListener(Delegate<void()> callback) { volleyReady_.Add(callback); }
  void ResetVolley() { volley_.Reset(); }
  bool IsResting() const { return volley_.IsResting(); }
  void UpdateSpread();  ///< warms up by a frame of firing, once in each; TryFire does it, too

  /// Places the gadget's device, or sets off the one that waits for it.
  void UseGadget();
  /// Whether the next pull would hurt the player, too: by what waits for it, or by a shot at
  /// whatever is right before him, be it a wall or the floor.
  bool IsInOwnBlast() const;

  // The models in the picture.
  void SpawnHeldModel();
  void SpawnFiringObject();
  bool RemoveModel(Ref<ItemViewModel> model);                          ///< whether it was there
  int EntryCount() const { return static_cast<int>(models_.size()); }  ///< that fire by turns
  Ref<ItemViewModel> Model() const { return model_; }
  Ref<Transform> NextMuzzle() const;  ///< of those that fire by turns; none if there are none
  bool IsModelVisible() const;        ///< the object that is seen while it fires

  // What is read of it; WeaponHud.cpp.
  float AmmoFraction() const;          ///< of what fits into it, 0 to 1
  float ChargeFraction() const;        ///< the same, or how ready it is if it needs no ammunition
  float IntervalHeatFraction() const;  ///< 1 when its shots come no slower; 1 if they never do
  bool IsAmmoLow() const;
  enum class Supply { Full, NotFull, Empty };
  Supply AmmoState() const;         ///< full, too, if it needs none
  std::string GetAmmoText() const;  ///< "4 / 10"
  void ShowReadyCue();              ///< it can fire again
  void RefreshHud();
  void RefreshHudIfAmmoChanged();

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;
  void FixedUpdate() override;

 private:
  void PutModelAway();
  void TakeInHand(const WeaponItem& weapon);

  // Firing; WeaponFiring.cpp.
  bool IsReady(WeaponItem& weapon, bool followUp);
  bool MustRest() const;
  bool TakeNextModel();
  bool IsDry(const WeaponItem& weapon) const;
  void Click(const WeaponItem& weapon);
  float ShareOfPauses() const;                  ///< that is left of them
  float Pause(const WeaponItem& weapon) const;  ///< from one shot to the next
  void CatchUp(const WeaponItem& weapon);
  Vector3 BeforeWalls() const;
  void Fire(WeaponItem& weapon);
  void ShowFiringObject(const WeaponItem& weapon);
  void SetTimes(const WeaponItem& weapon);
  void Spend(const WeaponItem& weapon);
  void Recoil(Vector3 position, Vector3 rotation);
  void KickHand(const WeaponItem& weapon);
  void ShowShot(WeaponItem& weapon);
  void BeginToRipen(WeaponItem& weapon);
  void LetRipeShotGo();
  void SpawnShots(WeaponItem& weapon);
  void Touch();
  Ref<Projectile> SpawnAll(WeaponItem& weapon);
  Ref<GameObject> SpawnShot(WeaponItem& weapon, Vector3 start, Quaternion rotation);
  float WidestStray() const;  ///< degrees to each side, if accuracy is 0
  Vector2 Stray(const WeaponItem& weapon, int index);
  void Sweep();
  void ShowMuzzleEffect(WeaponItem& weapon);
  void TellPlayer(const WeaponItem& weapon);

  // The trigger, and what goes on between shots; WeaponUpkeep.cpp.
  bool MayPlayerAct() const;
  bool MayPlayerFire() const;
  bool IsPutAway() const;
  Ref<WeaponController> ShieldingHand() const;
  bool StandsBack() const;
  void ReadButton();
  void ReadClick(bool isPressed, bool isHeld);
  void FireWhatWasDue();
  void Interrupt(const WeaponItem& weapon);
  Ref<GameObject> Voice() const;
  void StopHoldSound();
  void HideFiringObject();
  void Rumble(const WeaponItem& weapon) const;
  void BeginFiring();
  void EndFiring();
  void ShowOtherWeapons(bool shown);
  Routine ShowOtherWeaponsAfter(float seconds);
  void BeReadyAgain(const WeaponItem& weapon);
  bool IsRelieved() const;
  void Refill(const WeaponItem& weapon);

  // Gadgets; GadgetUse.cpp.
  void RefuseGadget(std::string_view why);
  void PlaceDevice(StatModifierDefinition& gadget);
  void TakeBackFallenGadget();
  void SetOffPlacedGadget();
  void DropSpentGadget();
  void RechargeGadget();
  void ShowGadgetOnHud(const StatModifierDefinition& gadget);

  void ShowWeaponOnHud(const WeaponItem& weapon);
  /// With the name of what it holds; for a moment, over the picture.
  Ref<Label> ShowNotice(std::string_view term) const;
  void EndOnceReady(const Ref<Label>& notice);  ///< one that tells him to wait

  bool isPlayer_ = false;
  Ref<Transform> ownFirePoint_;  ///< for an empty hand
  Ref<ItemViewModel> model_;
  std::vector<Ref<ItemViewModel>> models_;
  int modelIndex_ = 0, modelStep_ = 1;  ///< of the last one that fired; from there to the next
  Ref<GameObject> firingObject_;        ///< seen while it fires
  MuzzleGlow glow_;
  PooledRef<Projectile> detonatable_;
  Ref<GameObject> heldBeam_;            ///< lives while the trigger is held
  Ref<ReturningThrownWeapon> thrown_;   ///< part of its model; may be none
  Ref<ContactZoneDriver> contactZone_;  ///< of its owner; may be none

  FiringHeat heat_;
  float warmedAt_ = -1;  ///< game time
  Vector2 sweepStep_{0.25f, -0.25f};
  Salvo salvo_;
  Volley volley_;
  float refillTime_ = 0;
  float nextMuzzleEffectTime_ = 0;
  Ref<Transform> flashedMuzzle_;  ///< the last one
  Ref<WeaponItem> ripening_;      ///< whose shot ripens in his hand, which may hold another by now
  float ripeTime_ = 0;            ///< when that leaves it
  bool ranDry_ = false;           ///< and has not drawn breath since
  float nextDryNotice_ = 0;       ///< game time; until then his panel says enough
  float firingObjectHideTime_ = 0;
  EarlyClick earlyClick_;
  bool pulledForLast_ = false;  ///< the button is held since he had another weapon in this hand
  float lastKickTime_ = -1;     ///< of the kicks while the trigger is held; -1 before the first
  bool isFiring_ = false;
  bool hidesOthers_ = false;  ///< until it ends its firing
  bool holdSoundPlaying_ = false;
  float shownAmmo_ = 0;
  bool showsWaitingShot_ = false;

  Ref<GameObject> placedGadget_;  ///< waits to be set off
  PooledRef<Label> gadgetMessage_;
  float nextGadgetUseTime_ = 0;  ///< real time

  Listeners<> fired_, volleyReady_;

  TYPE(WeaponController, Behaviour)
};

}  // namespace halvorn

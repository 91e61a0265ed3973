/*
 * Puts an item into a slot and builds what is seen of it. Equip sorts the item by its type; for
 * weapons and gadgets it goes on to a method that swaps heldItem, sets the ammunition and clears
 * what the last item left behind. A weapon then gets its model, which supplies firePoint, and the
 * object that shows while it fires. Awake has to find ownerBody first, because Start compares it
 * with the player to set isPlayer_, and that decides whose kind of model is built.
 */
#include "halvorn/combat/weapons/WeaponController.h"

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/projectiles/BeamWeaponEffect.h"
#include "halvorn/combat/projectiles/HitscanBullet.h"
#include "halvorn/combat/weapons/ContactDamageZone.h"
#include "halvorn/combat/weapons/InterfaceTargetBinding.h"
#include "halvorn/combat/weapons/ReturningThrownWeapon.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponBase.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponRig.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponShooter.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/saves/RunRecord.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

ENUM(WeaponSlotKind, Unassigned, Weapon1, Weapon2, Weapon3, Weapon4, Gadget, Carried)
DESCRIBE(WeaponController, FIELDS(kind, heldItem, firePoint, weaponRig, fireBinding, fireActionName,
                                  modelPrefabs, randomModelOrder, keepOwnerCollisions, sweep))

// ---- What it holds -----------------------------------------------------------------------------

template <class T>
static Ref<T> As(Ref<ContentDefinition> item) {
  // Null and an item of another type both give null, so callers test the result and not the type.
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
Ref<PlayerCharacter> WeaponController::HoldingPlayer() const {
  // This doesn't read isPlayer_, which is false until Start has run.
  const auto player = PlayerCharacter::Instance();
  return player && player->body == ownerBody ? player : nullptr;
}

bool WeaponController::IsHoldingNothing() const { return IsNothing(heldItem); }
bool WeaponController::IsFree() const {
  // The order matters: heldItem may be null, and is only followed once the first test has ruled
  // that out.
  return IsHoldingNothing() || (heldItem->IsConsumable() && ammo <= 0);
}
// Also true while a gadget or a tool is held, since HeldWeapon then gives null.
bool WeaponController::IsWeaponEmpty() const { return IsNothing(HeldWeapon()); }
bool WeaponController::IsGadgetEmpty() const { return IsNothing(HeldGadget()); }
bool WeaponController::IsToolEmpty() const { return IsNothing(HeldTool()); }

void WeaponController::Awake() {
  ownerBody = GetComponentInParent<StunnableBody>(true);
  if (!ownerBody)
    Log::Error("A weapon belongs to nobody: there is no StunnableBody above it", this);
}

/// Bullets and beams know beforehand whether they are the player's.
static void TellIfHarmless(const WeaponItem& weapon) {
  const auto prefab = weapon.projectilePrefab;
  const auto bullet = prefab ? prefab->GetComponent<HitscanBullet>() : nullptr;
  const auto beam = prefab ? prefab->GetComponent<BeamWeaponEffect>() : nullptr;
  if (bullet && bullet->playerMask)
    Resources::TellFault(weapon, "projectilePrefab",
                         "A machine never hurts the player with it, unless playerMask of its "
                         "HitscanBullet is false");
  if (beam && !beam->hurtsPlayerOnly && !weapon.beamGrabMode)
    Resources::TellFault(weapon, "projectilePrefab",
                         "A machine never hurts the player with it, unless hurtsPlayerOnly of its "
                         "BeamWeaponEffect is true");
}

void WeaponController::Start() {
  const auto player = PlayerCharacter::Instance();
  // Has to be known before SpawnHeldModel, which branches on it.
  isPlayer_ = ownerBody && player && ownerBody->gameObject == player->gameObject;
  if (ownerBody && !isPlayer_ && !HeldWeapon())
    Log::Error("It has no weapon as its heldItem, and never fires", this);
  if (const auto weapon = HeldWeapon(); weapon && IsWeaponMode()) {
    if (maxAmmo == 0) ammo = maxAmmo = weapon->StartingAmmo();  // or it has been equipped already
    // The magazine is a part of ammo, not an addition to it: with a magazine of 8, 30 rounds load
    // 8 and 5 rounds load 5.
    loadedAmmo = weapon->HasMagazine() ? Mathf::Min(ammo, weapon->magazineSize) : 0;
    SpawnHeldModel();
    if (ownerBody && !isPlayer_) TellIfHarmless(*weapon);
  }
  if (const auto gadget = HeldGadget(); gadget && maxAmmo == 0)
    ammo = maxAmmo = gadget->StartingAmmo();
  // Called for gadgets, too: it makes no object for them, but refreshes the panel.
  SpawnFiringObject();
}

// Without an item, the type of what is held decides: null over a gadget leads to EquipSecondary,
// which puts in the default gadget.
void WeaponController::Equip(Ref<ContentDefinition> item, float amount) {
  if (const auto tool = As<PlayerModifierAsset>(item)) {
    // The old tool has to be taken off the player while heldItem still points to it.
    if (!IsToolEmpty()) HeldTool()->RemoveFromPlayer();
    heldItem = tool;
    tool->ApplyToPlayer();
  } else if (As<StatModifierDefinition>(item ? item : heldItem)) {
    EquipSecondary(As<StatModifierDefinition>(item), amount);
  } else if (As<WeaponItem>(item ? item : heldItem)) {
    EquipPrimary(As<WeaponItem>(item), amount);
  }
}

void WeaponController::EquipPrimary(Ref<WeaponItem> weapon, float amount) {
  // The default from the settings stands for an empty hand. The lines below follow the pointer
  // unchecked, so the settings must name one.
  if (!weapon) weapon = GameSettings::Instance()->defaultWeapon;
  // Firing ends before heldItem changes, so that Interrupt is given the weapon that is put away. A
  // trigger that is still down was pulled for that one, which pulledForLast_ keeps in mind.
  if (triggerHeld) {
    pulledForLast_ = true;
    DropTrigger();
  } else if (const auto last = HeldWeapon()) {
    Interrupt(*last);
  }
  // The zone belongs to the body and may be in use by another hand, so it is only switched off if
  // this controller owns it.
  if (contactZone_ && contactZone_->zone->owner == Ref(this)) contactZone_->Deactivate();
  // Otherwise the next pull would set off the last weapon's waiting shot instead of firing, as
  // IsReady looks for one first.
  detonatable_ = {};
  heldItem = weapon;
  maxAmmo = weapon->StartingAmmo();
  // SetAmmo finds the magazine through heldItem, so it has to follow the change. If the weapon
  // starts with 20, an amount of -1 gives 20 and 6 gives 6.
  SetAmmo(amount == -1 ? maxAmmo : amount);
  // Without these resets, the new weapon would take over the heat, the shots still due and the
  // rest of the last one.
  heat_ = {};
  salvo_ = {};
  volley_ = {};
  nextFireTime = nextDryNotice_ = 0;
  earlyClick_.Forget();  // it was meant for the last one
  // Comes after SetAmmo, because the record takes the ammunition along.
  ReportHeldItem();
  SpawnHeldModel();
  SpawnFiringObject();
}

void WeaponController::EquipSecondary(Ref<StatModifierDefinition> gadget, float amount) {
  if (!gadget) gadget = GameSettings::Instance()->defaultGadget;
  heldItem = gadget;
  Destroy(std::exchange(placedGadget_, {}));  // nobody could set it off; it has cost nothing yet
  maxAmmo = gadget->StartingAmmo();
  ammo = amount == -1 ? maxAmmo : amount;
  ranOut = false;
  nextFireTime = 0;  // it was the last one that rested
  ReportHeldItem();
  RefreshHud();
}

void WeaponController::SetAmmo(float amount) {
  ammo = amount;
  // While this is set, IsDry holds back an automatic weapon of the player's until it has 15% of
  // maxAmmo: 15 of 100.
  ranDry_ = false;
  const auto weapon = HeldWeapon();
  loadedAmmo = weapon && weapon->HasMagazine() ? Mathf::Min(ammo, weapon->magazineSize) : 0;
  RefreshHud();
}

void WeaponController::ReportHeldItem() const {
  if (GameSettings::Debug().logPlayer)
    Log::Info(Text("Slot ", static_cast<int>(kind), " holds ", heldItem->Name()), this);
  if (!ownerBody || !ownerBody->GetComponent<PlayerCharacter>()) return;  // machines change theirs
  RunRecord* run = SaveManager::CurrentRun();
  if (run && !IsHoldingNothing()) run->AddOrUpdateEntry(heldItem, ammo);
}

// ---- The models in the picture -----------------------------------------------------------------

/// To the other side, or what flies out of his left hand would cross what he aims at.
static void Mirror(Transform& point) {
  // A reflection in the plane x = 0: the place changes the sign of x, the rotation those of y and
  // z. A yaw of 30 degrees becomes -30, while a pitch stays as it is.
  const Vector3 place = point.LocalPosition();
  const Quaternion turn = point.LocalRotation();
  point.SetLocalPosition({-place.x, place.y, place.z});
  point.SetLocalRotation({turn.x, -turn.y, -turn.z, turn.w});
}

void WeaponController::PutModelAway() {
  const auto old = std::exchange(model_, {});
  if (!old) return;
  if (thrown_) thrown_->transform->SetParent(old->transform);  // or it would pull him once more
  // A model with a FirstPersonWeaponRig is only disabled and told so; any other is hidden and
  // destroyed here.
  const auto blade = old->GetComponent<FirstPersonWeaponRig>();
  blade ? blade->SetEnabled(false) : old->gameObject->SetActive(false);
  old->transform->SetParent({});  // it only goes at the end of the frame
  blade ? blade->NotifyActiveChanged(false) : Destroy(old->gameObject);
  // Both points came from the old model. The hand's own one takes their place until TakeInHand
  // sets them again.
  firePoint = muzzlePoint = ownFirePoint_;
  thrown_ = {};
}

void WeaponController::TakeInHand(const WeaponItem& weapon) {
  const auto object = Instantiate(weapon.viewModelPrefab, Ref(weaponRig->transform));
  // Without a model the hand keeps its own fire point, and model_ stays empty.
  if (!object) return;
  model_ = object->GetComponent<ItemViewModel>();
  model_->owner = this;
  firePoint = model_->NextFirePoint();
  if (!firePoint) Log::Error("It can't fire without a defaultFirePoint", model_.Get());
  muzzlePoint = model_->MuzzlePoint();
  // Where this finds a part, SpawnShots throws it and spawns no projectile.
  if (weapon.grapple) thrown_ = object->GetComponentInChildren<ReturningThrownWeapon>();
  if (thrown_) thrown_->owner = this;
  model_->SetIcon(weapon);
  // The arm is not yet part of the object when it is tinted, but is by the time JoinCloak is
  // called.
  weapon.TintRenderers(*object);
  if (const auto arm = Instantiate(weaponRig->armPrefab, Ref(object->transform)))
    weaponRig->WeaponModel()->arm = arm->transform;
  model_->JoinCloak();
}

void WeaponController::SpawnHeldModel() {
  const auto weapon = HeldWeapon();
  if (isPlayer_ && weaponRig) {
    // Kept once, before TakeInHand moves firePoint to a model. A later call must not replace it
    // with a point of a model that is about to go.
    if (!ownFirePoint_) ownFirePoint_ = firePoint;
    PutModelAway();
    if (weapon) TakeInHand(*weapon);
    const auto hand = weaponRig->WeaponModel();
    weaponRig->FindShellEjectPoint();
    if (weaponRig->shellEjectPoint && hand->positionOffset.x < 0)
      Mirror(*weaponRig->shellEjectPoint);
    hand->ShowModel();
  } else if (!modelPrefabs.empty()) {
    // A copy, as RemoveModel and TakeNextModel erase from models_, while modelPrefabs stays whole.
    models_ = modelPrefabs;
    for (ItemViewModel& model : Alive(models_)) model.owner = this;
    firePoint = models_.front()->NextFirePoint();
  }
  if (!weapon) return;
  weapon->LoadSoundBank();
  // Stands after TakeInHand, which sets the muzzlePoint that the glow is given.
  glow_.Replace(weapon->worldModelPrefab, muzzlePoint);
}

void WeaponController::SpawnFiringObject() {
  const auto weapon = HeldWeapon();
  if (IsWeaponMode() && weapon) {
    // The last object goes even if the new weapon has none.
    Destroy(std::exchange(firingObject_, {}));
    if (!weapon->spawnsObject && weapon->spawnedObjectPrefab && ownerBody) {
      firingObject_ = weapon->InstantiateSpawnedObject();
      const auto& hold = ownerBody->attachPoint;
      firingObject_->transform->SetParent(hold ? hold : ownerBody->transform, false);
      // It hangs on its owner, and would otherwise collide with him.
      SceneObjectUtility::IgnoreCollisions(firingObject_, transform->Root()->gameObject);
      // It waits switched off. ShowFiringObject turns it on when a shot is fired, and
      // IsModelVisible reads that state.
      firingObject_->SetActive(false);
    }
  }
  RefreshHud();
}

bool WeaponController::RemoveModel(Ref<ItemViewModel> model) {
  const bool wasThere = std::erase(models_, model) > 0;
  // firePoint may have belonged to the model just removed, so it moves to the first one left; with
  // none left it is not touched.
  if (!models_.empty()) firePoint = models_.front()->defaultFirePoint;
  return wasThere;
}

// False, too, for a weapon without such an object. ShieldingHand relies on this to tell whether
// another hand holds out its shield.
bool WeaponController::IsModelVisible() const {
  return firingObject_ && firingObject_->activeSelf();
}

}  // namespace halvorn

// What the player carries, and who holds it for him.

#include <algorithm>

#include "engine/base/Log.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponBase.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/devices/InteractableDevice.h"

namespace halvorn {

// ---- Who holds it ------------------------------------------------------------------------------

void PlayerCharacter::RebuildItemSlots() {
  equipSlots.assign(4, {});
  carriedItems.clear();
  for (const auto& holder : GetComponentsInChildren<WeaponController>()) {
    const int place = static_cast<int>(holder->kind) - static_cast<int>(WeaponSlotKind::Weapon1);
    if (holder->IsWeaponMode())
      equipSlots[place] = holder;
    else if (holder->kind == WeaponSlotKind::Gadget)
      slotContainer = holder;
    else if (holder->kind == WeaponSlotKind::Carried)
      carriedItems.push_back(holder);
    else
      toolHolder = holder;
  }
  const auto hud = HudManager::Instance();
  if (!hud) return;
  const Ref<WeaponHudPanel> panels[] = {hud->weaponPanel1, hud->weaponPanel2, hud->weaponPanel3,
                                        hud->weaponPanel4};
  for (std::size_t i = 0; i < equipSlots.size(); ++i)
    if (equipSlots[i]) equipSlots[i]->hudPanel = panels[i];
  if (slotContainer) slotContainer->hudPanel = hud->gadgetPanel;
  hud->RefreshItemSlots();
}

static Ref<WeaponController> At(const std::vector<Ref<WeaponController>>& holders, int index) {
  const bool exists = index >= 0 && index < static_cast<int>(holders.size());
  return exists ? holders[index] : nullptr;
}

Ref<WeaponController> PlayerCharacter::GetEquipSlot(int index) const {
  return At(equipSlots, index);
}
Ref<WeaponController> PlayerCharacter::GetItemAt(int index) const {
  return At(carriedItems, index);
}

Ref<WeaponController> PlayerCharacter::GetHolderForKind(WeaponSlotKind kind) const {
  if (kind == WeaponSlotKind::Unassigned) return toolHolder;
  if (kind == WeaponSlotKind::Gadget) return slotContainer;
  return GetEquipSlot(static_cast<int>(kind) - static_cast<int>(WeaponSlotKind::Weapon1));
}

PlayerCharacter::Holders PlayerCharacter::GetOwnSequence() const {
  Holders own;
  for (const auto& slot : equipSlots)
    if (slot && slot->HeldWeapon()) own.push_back(slot);
  return own;
}

PlayerCharacter::Holders PlayerCharacter::GetSlotContainerSequence() const {
  if (!slotContainer || !slotContainer->HeldGadget()) return {};
  return {slotContainer};
}

PlayerCharacter::Holders PlayerCharacter::GetItemSequence() const {
  Holders all = GetOwnSequence();
  for (const auto& holder : GetSlotContainerSequence()) all.push_back(holder);
  if (toolHolder && toolHolder->HeldTool()) all.push_back(toolHolder);
  for (const auto& holder : carriedItems)
    if (holder && holder->HeldGadget()) all.push_back(holder);
  return all;
}

bool PlayerCharacter::SequenceContains(Ref<ContentDefinition> item) const {
  const Holders all = GetItemSequence();
  return std::any_of(all.begin(), all.end(), [&](const auto& it) { return it->heldItem == item; });
}

bool PlayerCharacter::AnyEquipSlotActive() const {
  return std::any_of(equipSlots.begin(), equipSlots.end(),
                     [](const auto& slot) { return slot && slot->IsModelVisible(); });
}

// ---- Getting something -------------------------------------------------------------------------

int PlayerCharacter::AcquireItem(Ref<ContentDefinition> item) {
  if (!item) return -1;
  if (const int place = GrantItem(item); place > 0) return place;
  if (const int place = RefillOwnedItem(item); place > 0) return place;
  if (RunRecord* run = SaveManager::CurrentRun())
    run->AddOrUpdateEntry(item, item->StartingAmmo(), true);
  return -1;
}

/// Into a place that nothing is in, or only what is used up.
int PlayerCharacter::GrantItem(Ref<ContentDefinition> item) {
  if (const Ref<StatModifierDefinition> gadget =
          dynamic_cast<StatModifierDefinition*>(item.Get())) {
    if (gadget->statFlag) return AddCarriedItem(gadget) ? 1 : -1;
    if (!slotContainer || !slotContainer->IsHoldingNothing()) return -1;
    slotContainer->EquipSecondary(gadget);
    return 1;
  }
  const Ref<WeaponItem> weapon = dynamic_cast<WeaponItem*>(item.Get());
  for (int i = 0; weapon && i < static_cast<int>(equipSlots.size()); ++i) {
    const auto& slot = equipSlots[i];
    if (!slot) continue;
    const bool isSpent = slot->heldItem && slot->heldItem->IsConsumable() && slot->ammo <= 0;
    if (!slot->IsHoldingNothing() && !isSpent) continue;
    slot->EquipPrimary(weapon);
    return i + 1;
  }
  return -1;
}

int PlayerCharacter::RefillOwnedItem(Ref<ContentDefinition> item) {
  const auto refill = [&](const Ref<WeaponController>& holder) {
    if (!holder || holder->heldItem != item) return false;
    holder->ammo += item->StartingAmmo();
    holder->RefreshHud();
    return true;
  };
  if (!item) return -1;
  if (refill(slotContainer)) return 1;
  for (int i = 0; i < static_cast<int>(equipSlots.size()); ++i)
    if (refill(equipSlots[i])) return i + 1;
  return -1;
}

Ref<WeaponController> PlayerCharacter::AddCarriedItem(Ref<StatModifierDefinition> gadget) {
  if (!gadget) return {};
  const auto holder = gameObject->AddComponent<WeaponController>();
  holder->kind = WeaponSlotKind::Carried;
  holder->EquipSecondary(gadget);
  carriedItems.push_back(holder);
  gadget->Apply();
  if (const auto hud = HudManager::Instance()) {
    hud->AddGadgetIcon(gadget);
    hud->RefreshItemSlots();
  }
  return holder;
}

void PlayerCharacter::RemoveCarriedItem(Ref<StatModifierDefinition> gadget) {
  const auto found = std::find_if(carriedItems.begin(), carriedItems.end(),
                                  [&](const auto& it) { return it && it->HeldGadget() == gadget; });
  if (!gadget || found == carriedItems.end()) return;
  Destroy(*found);
  carriedItems.erase(found);
  gadget->Remove();
  if (const auto hud = HudManager::Instance()) {
    if (!SequenceContains(gadget)) hud->RemoveGadgetIcon(gadget);
    hud->RefreshItemSlots();
  }
}

void PlayerCharacter::DropCarriedItems() {
  const auto hud = HudManager::Instance();
  for (WeaponController& holder : Alive(carriedItems)) {
    const auto gadget = holder.HeldGadget();
    if (gadget) gadget->Remove();
    if (gadget && hud) hud->RemoveGadgetIcon(gadget);
    Destroy(&holder);
  }
  carriedItems.clear();
  for (const auto& slot : GetOwnSequence()) slot->RefreshHud();
}

void PlayerCharacter::SetTool(Ref<PlayerModifierAsset> modifier) {
  if (toolHolder) {
    if (!toolHolder->IsToolEmpty()) toolHolder->HeldTool()->RemoveFromPlayer();
    toolHolder->heldItem = modifier;
  }
  if (modifier)
    modifier->ApplyToPlayer();
  else
    hoverReplacesJump = keepDefaultJumpLimit = false;  // he jumps as anybody does
  const auto hud = HudManager::Instance();
  if (!hud) return;
  (InputManager::IsUsingJoystick() ? hud->joystickLayout : hud->keyboardLayout).Activate();
  hud->ResetCounter();
}

// ---- From level to level -----------------------------------------------------------------------

void PlayerCharacter::TakeLoadout() {
  RunRecord* run = SaveManager::CurrentRun();
  if (run && run->loadoutSaved && !run->loadout.empty()) {
    if (std::exchange(loadoutTaken_, true)) return;
    RestoreLoadout(*run);
    return TakeTheRest(*run);
  }
  TakeStartingItems();
  if (!run) return;
  TakeTheRest(*run);
  run->loadoutSaved = loadoutTaken_ = true;
  ItemPoolManager::BuildOwnedRecords();
}

/// What his scene has given him, or what he has just bought, he keeps.
void PlayerCharacter::TakeStartingItems() {
  for (const Ref<WeaponItem>& weapon : characterDefinition->startingItems) GrantItem(weapon);
  const auto& gadgets = characterDefinition->containerItems;
  if (slotContainer && slotContainer->IsHoldingNothing())
    slotContainer->EquipSecondary(gadgets.empty() ? nullptr : gadgets.front());
  for (const Ref<ContentDefinition>& item : characterDefinition->heldItems) GrantItem(item);
}

void PlayerCharacter::RestoreLoadout(const RunRecord& run) {
  const auto items = ItemPoolManager::Instance();
  std::vector<Ref<ContentDefinition>> bought;  // at the base, just now
  for (const ContentIdEntry& entry : run.loadout) {
    if (entry.contentId.empty()) continue;
    const auto item = items ? items->Find(entry.contentId) : nullptr;
    if (!item) {
      Log::Error(Text("The run has an item that doesn't exist: ", entry.contentId), this);
      continue;
    }
    const auto left = std::find_if(run.items.begin(), run.items.end(),
                                   [&](const auto& it) { return it.itemId == entry.contentId; });
    const float amount = left == run.items.end() ? item->StartingAmmo() : left->amount;
    const auto kind = static_cast<WeaponSlotKind>(std::atoi(entry.detail.c_str()));
    if (kind == WeaponSlotKind::Carried)
      AddCarriedItem(dynamic_cast<StatModifierDefinition*>(item.Get()));
    else if (const auto holder = GetHolderForKind(kind)) {
      if (!holder->IsHoldingNothing()) bought.push_back(holder->heldItem);
      holder->Equip(item, amount);
    } else {
      Log::Error(Text("The run has ", entry.contentId, " where nothing can be"), this);
    }
  }
  for (const Ref<ContentDefinition>& item : bought) AcquireItem(item);
}

/// What the run has besides goes where there is room: it may have been bought at the base before
/// the game was left.
void PlayerCharacter::TakeTheRest(const RunRecord& run) {
  const auto pools = ItemPoolManager::Instance();
  const std::vector<RunItemEntry> entries = run.items;  // those that he takes are written anew
  for (const RunItemEntry& entry : entries) {
    const auto item = pools ? pools->Find(entry.itemId) : nullptr;
    if (!item || SequenceContains(item) || GrantItem(item) < 0) continue;
    for (const auto& holder : GetItemSequence())
      if (holder->heldItem == item) holder->SetAmmo(entry.amount);
  }
}

void PlayerCharacter::ApplyLevelStartEffects() {
  for (const WeaponController& holder : Alive(carriedItems)) {
    const auto gadget = holder.HeldGadget();
    if (!gadget) continue;
    if (gadget->levelStartHealing != 0) damageHandler->Heal(gadget->levelStartHealing);
    if (gadget->levelStartKey) ++flaggedItemCount;
  }
  for (const auto& slot : GetOwnSequence()) slot->RefreshHud();
}

void PlayerCharacter::RemoveSpentConsumables() {
  RunRecord* run = SaveManager::CurrentRun();
  if (!run) return;
  for (const auto& holder : GetItemSequence())
    if (!holder->IsHoldingNothing() && holder->heldItem->IsConsumable() && holder->ammo <= 0)
      run->RemoveEntry(holder->heldItem);
}

void PlayerCharacter::AssignDefaultSlotItems() {
  for (WeaponController& slot : Alive(equipSlots))
    slot.heldItem = GameSettings::Instance()->defaultWeapon;
  if (slotContainer) slotContainer->heldItem = GameSettings::Instance()->defaultGadget;
}

// ---- Weapons on and off ------------------------------------------------------------------------

void PlayerCharacter::ShowWeapons(bool shown) {
  for (const auto& weapon : GetComponentsInChildren<FirstPersonWeaponBase>())
    if (weapon->IsViewModelVisible() != shown) weapon->Wield(shown);
}

void PlayerCharacter::DisableWeapons() {
  if (std::exchange(weaponsDisabled, true)) return;
  ShowWeapons(false);
  PostItemSounds();
}

void PlayerCharacter::EnableWeapons() {
  if (weaponsDisabled && !outOfPlay) ResetWeaponsFlag();
}

void PlayerCharacter::ResetWeaponsFlag() {
  weaponsDisabled = false;
  ShowWeapons(true);
}

/// Lets what they sound like come to its end.
void PlayerCharacter::PostItemSounds() {
  for (const auto& slot : GetOwnSequence())
    if (const std::string& event = slot->HeldWeapon()->releaseSoundEvent; !event.empty())
      SoundEventManager::PostEvent(event, gameObject);
}

void PlayerCharacter::RepressHeldTriggers() {
  for (const auto& slot : GetOwnSequence())
    if (slot->triggerHeld) slot->DropTrigger();
}

// ---- Devices -----------------------------------------------------------------------------------

/// The device that the introduction is about.
void PlayerCharacter::LinkNearestDevice() {
  if (linkedDevice || !PresentationSequencer::IsSpecialLevelKind()) return;
  float nearest = std::numeric_limits<float>::max();
  for (InteractableDevice& device : Alive(LevelManager::Instance()->typeTwoDevices)) {
    const float distance = Vector3::Distance(device.transform->Position(), transform->Position());
    if (device.IsSpent() || distance >= nearest) continue;
    nearest = distance;
    linkedDevice = &device;
  }
  if (linkedDevice) linkedDevice->EnableLinkedBehaviour();
}

/// The first room of the device in which the player isn't; none when another tracked device leads
/// there, too.
Ref<Room> PlayerCharacter::RoomBehind(const InteractableDevice& device) const {
  const auto leadsTo = [](const InteractableDevice& other, const Ref<Room>& room) {
    return std::count(other.rooms.begin(), other.rooms.end(), room) > 0;
  };
  for (const auto& room : device.rooms) {
    if (!room || room == GetCurrentRoom()) continue;
    for (const InteractableDevice& other : Alive(trackedDevices_))
      if (&other != &device && leadsTo(other, room)) return {};
    return room;
  }
  return {};
}

void PlayerCharacter::RegisterTrackedObject(Ref<InteractableDevice> device) {
  if (std::count(trackedDevices_.begin(), trackedDevices_.end(), device)) return;
  if (const auto room = RoomBehind(*device)) room->Activate();
  trackedDevices_.push_back(device);
}

void PlayerCharacter::UnregisterTrackedObject(Ref<InteractableDevice> device) {
  if (std::erase(trackedDevices_, device) == 0) return;
  if (const auto room = RoomBehind(*device)) room->Deactivate();
}

}  // namespace halvorn

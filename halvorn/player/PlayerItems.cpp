// What the player carries, and who holds it for him.

#include <algorithm>
#include <utility>

#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponBase.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/run/FindKind.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/objectives/RunModifierDispatcher.h"

namespace halvorn {

// ---- Who holds it ------------------------------------------------------------------------------

void PlayerCharacter::RebuildItemSlots() {
  // Everything is sorted anew from the components, so a second call doubles nothing, and a place
  // whose controller is gone reads as null.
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

// Below 0 or past the end gives null. A place in range can be null too, so callers test the
// holder, not the number.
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

// Empty places are left out, so a position here isn't a slot number: with only the second and
// fourth filled, they come at 0 and 1.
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

// An item can appear more than once. The order decides in PutAway, where the first other holder of
// the item gets the rest.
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
  return std::any_of(equipSlots.begin(), equipSlots.end(), [](const auto& slot) {
    return slot && slot->IsModelVisible() && !slot->HeldWeapon()->noSelfProtection;
  });
}

// ---- Getting something -------------------------------------------------------------------------

int PlayerCharacter::AcquireItem(Ref<ContentDefinition> item) {
  if (!item) return -1;
  // A free place comes first, then more ammunition for what he holds; only if both fail does the
  // run record take the item. That last case returns -1 as well, so -1 doesn't mean that nothing
  // was kept.
  if (const int place = GrantItem(item, AmountWith(item)); place > 0) return place;
  if (const int place = RefillOwnedItem(item); place > 0) return place;
  if (RunRecord* run = SaveManager::CurrentRun())
    run->AddOrUpdateEntry(item, item->StartingAmmo(), true);
  return -1;
}

/// Between levels his hands are empty, and what he will hold again has its place.
static bool IsKeptForAnother(const WeaponController& place, std::string_view item) {
  const RunRecord* run = SaveManager::CurrentRun();
  if (!run || !run->loadoutSaved || PlayerCharacter::Instance()->runMode) return false;
  // An entry speaks against the place if just one of the two matches. With item A noted for
  // Weapon2, A is refused in Weapon1 and B in Weapon2, while A in Weapon2 and B in Weapon1 pass.
  return std::ranges::any_of(run->loadout, [&](const ContentIdEntry& entry) {
    if (entry.Place() == WeaponSlotKind::Unassigned) return false;
    const bool isItem = entry.contentId == item;
    const bool isHere = entry.Place() == place.kind;
    return isItem != isHere;
  });
}

/// What he buys between levels stays where it is, also if he leaves the game before he goes: else
/// something that he has put away would take its place, or stay in the pocket.
static void KeepPlaceFor(ContentDefinition& item, const WeaponController& place) {
  RunRecord* run = SaveManager::CurrentRun();
  if (!run || run->loadout.empty() || PlayerCharacter::Instance()->runMode) return;
  // The old entry for this place goes before the new one is added, so the loadout ends with
  // exactly one for it.
  std::erase_if(run->loadout,
                [&](const ContentIdEntry& entry) { return entry.Place() == place.kind; });
  run->loadout.push_back(ContentIdEntry::In(place.kind, item.Id()));
}

/// Into a place that nothing is in, or only what is used up.
int PlayerCharacter::GrantItem(Ref<ContentDefinition> item, float amount) {
  // Gadgets with statFlag need no free place, as each gets a holder of its own. A gadget that is
  // taken gives 1, a weapon its slot number counted from 1, and -1 means that nothing took it.
  if (const Ref<StatModifierDefinition> gadget =
          dynamic_cast<StatModifierDefinition*>(item.Get())) {
    if (gadget->statFlag) return AddCarriedItem(gadget) ? 1 : -1;
    if (!slotContainer || !slotContainer->IsHoldingNothing()) return -1;
    KeepPlaceFor(*gadget, *slotContainer);
    slotContainer->EquipSecondary(gadget, amount);
    return 1;
  }
  const Ref<WeaponItem> weapon = dynamic_cast<WeaponItem*>(item.Get());
  for (int i = 0; weapon && i < static_cast<int>(equipSlots.size()); ++i) {
    const auto& slot = equipSlots[i];
    // A free slot may still be refused: the loadout can keep it for another item, or keep another
    // slot for this one. Then the search goes on.
    if (!slot || !slot->IsFree() || IsKeptForAnother(*slot, item->Id())) continue;
    KeepPlaceFor(*weapon, *slot);
    slot->EquipPrimary(weapon, amount);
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
  // Without this, a null item would match an empty holder, and refill would then ask it for its
  // ammunition.
  if (!item) return -1;
  if (refill(slotContainer)) return 1;
  for (int i = 0; i < static_cast<int>(equipSlots.size()); ++i)
    if (refill(equipSlots[i])) return i + 1;
  return -1;
}

// What is left plus StartingAmmo, or -1 where no sum is made: without a run, for a weapon that
// isn't consumable, for an item that another holder has, or where the run itself answers -1.
float PlayerCharacter::AmountWith(Ref<ContentDefinition> found, Ref<WeaponController> place) const {
  const RunRecord* run = SaveManager::CurrentRun();
  const bool isWeapon = dynamic_cast<const WeaponItem*>(found.Get());
  if (!run || (isWeapon && !found->IsConsumable())) return -1;
  // This comes before SequenceContains, which would find this very holder and lead to -1. With 2
  // left and 3 to start with, the result is 5.
  if (place && place->heldItem == found) return place->ammo + found->StartingAmmo();
  const float left = SequenceContains(found) ? -1 : run->AmountLeft(found->Id());
  // -1 has to pass untouched: with 3 added it would become 2 and read like a real amount.
  return left == -1 ? -1 : left + found->StartingAmmo();
}

// Needs a place that holds something. A consumable's rest moves to one other holder of the same
// item: 3 here and 2 there become 0 and 5, and only then is the other one reported.
void PlayerCharacter::PutAway(WeaponController& place) {
  place.ReportHeldItem();
  if (!place.heldItem->IsConsumable()) return;
  for (const auto& other : GetItemSequence()) {
    if (other.Get() == &place || other->heldItem != place.heldItem) continue;
    other->ammo += std::exchange(place.ammo, 0);
    other->RefreshHud();
    return other->ReportHeldItem();
  }
}

// Each copy gets a holder of its own and its own call of Apply, so RemoveCarriedItem can take back
// one copy and one effect at a time. Null changes nothing.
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
    // The holder is off the list by now, so this finds only further copies: with two of them, the
    // icon stays at the first removal and goes at the second.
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
    // The old tool takes back its effect while it is still held, before heldItem changes and the
    // new one applies its own.
    if (!toolHolder->IsToolEmpty()) toolHolder->HeldTool()->RemoveFromPlayer();
    toolHolder->heldItem = modifier;
  }
  // Null means no tool. The flags that EnterBase has set are then cleared here, since no modifier
  // is applied.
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

void PlayerCharacter::ApplyLevelStartEffects() {
  const float before = damageHandler->health;
  for (const WeaponController& holder : Alive(carriedItems)) {
    const auto gadget = holder.HeldGadget();
    if (!gadget) continue;
    if (gadget->levelStartHealing != 0) damageHandler->Heal(gadget->levelStartHealing);
    if (!gadget->levelStartKey || LevelManager::Instance()->CountSeals() == 0) continue;
    ++flaggedItemCount;
    RunModifierDispatcher::ForwardCounter(FindKind::Key);  // as good as one that he finds
  }
  // The notice gives the real gain over all items, 60 to 75 showing 15, and stays away if health
  // didn't rise.
  if (damageHandler->health > before)
    HudManager::ShowLocalizedNotice(damageHandler->health - before);
  for (const auto& slot : GetOwnSequence()) slot->RefreshHud();
}

void PlayerCharacter::RemoveSpentConsumables() {
  RunRecord* run = SaveManager::CurrentRun();
  if (!run) return;
  const Holders all = GetItemSequence();
  // An item with 0 in one holder and 2 in another isn't spent; its entry goes only when no holder
  // has more than 0.
  const auto isSpent = [&](const Ref<ContentDefinition>& item) {  // in each hand that holds it
    return item->IsConsumable() && std::ranges::none_of(all, [&](const auto& other) {
             return other->heldItem == item && other->ammo > 0;
           });
  };
  for (const auto& holder : all)
    if (!holder->IsHoldingNothing() && isSpent(holder->heldItem))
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

/// From an edge he takes them up as he lets go.
bool PlayerCharacter::HasFreeHands() const {
  return !weaponsDisabled && !(jumpAbility && jumpAbility->HandsFull());
}

void PlayerCharacter::DisableWeapons() {
  weaponsDisabledByLock_ = false;  // somebody else wants that, too
  if (std::exchange(weaponsDisabled, true)) return;
  ShowWeapons(false);
  PostItemSounds();
}

void PlayerCharacter::EnableWeapons() {
  if (weaponsDisabled && !outOfPlay) ForceWeaponsOn();
}

// Doesn't ask about outOfPlay, as EnableWeapons does. If his hands are full, only the flag is
// cleared and the weapons stay hidden.
void PlayerCharacter::ForceWeaponsOn() {
  weaponsDisabled = false;
  if (HasFreeHands()) ShowWeapons(true);
}

/// Those that last come to their end.
void PlayerCharacter::PostItemSounds() {
  for (const auto& slot : GetOwnSequence()) slot->EndSound();
}

void PlayerCharacter::ReleaseTriggers() {
  for (const auto& slot : GetOwnSequence())
    if (slot->triggerHeld) slot->DropTrigger();
  if (jumpAbility) jumpAbility->SpendPress();  // a controller's button confirms, too
}

}  // namespace halvorn

/*
 * Console commands that change a running game: the player's health and coins, his weapons and
 * gadgets, what the run has unlocked, and a few debug displays and switches. A command that gets a
 * name or a slot number first turns it into an object through small shared helpers. These log an
 * error and return nothing when there is no match, and the command then stops before it changes
 * anything. Otherwise it acts directly on the live player, the save data or a registry, and
 * usually answers in the console. Slots and carried items are numbered from 1 in the console and
 * from 0 in the calls underneath.
 */
#include "halvorn/platform/DebugCommands.h"

#include <algorithm>

#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Suggestion.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/projectiles/FadingObjectRegistry.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponModel.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponShooter.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ItemRegistry.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/ScreenTargetSelector.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/TextFormat.h"

namespace halvorn {

DESCRIBE(DebugCommands, STATICS(unlimitedHoverEnergy, dashCostFree),
         CALLS(HealPlayer, DamagePlayer, SetMaxHealth, KillPlayer, AddCurrency, RefillAmmo,
               EmptyAmmo, RandomWeapons, RandomWeaponsAgain, GiveWeapon, GiveGadget, GiveCarried,
               AddCarried, GiveAllItems, ListWeapons, ListGadgetsWithoutCount, ListGadgetsWithCount,
               GrantFixedEntries, HoldTrigger, ShowAim, ShowPivot, ReportMarks, LimitMarks,
               ToggleTargetSelector, ToggleUnlimitedHoverEnergy, ToggleFreeDash))

namespace {

/// Throws when there is none, and the console says so.
PlayerCharacter& Player() { return *PlayerCharacter::Instance(); }

// Compares whole names without regard to case, so "ABC" finds "abc" but "ab" does not; the first
// match wins. The names passed over on the way serve only for the suggestion in the error. An
// empty result has therefore been reported already, and callers just return.
template <class Item>
Ref<Item> Find(const std::vector<Ref<Item>>& items, const std::string& name) {
  std::vector<std::string> names;
  for (Item& item : Alive(items)) {
    if (ToLower(item.Id()) == ToLower(name)) return &item;
    names.push_back(item.Id());
  }
  Log::Error(Text("assets/settings/ItemRegistry.asset has no ", name, Suggestion(name, names)));
  return {};
}

/// One that helps by being carried, or one that is used; the other kind would do nothing there.
Ref<StatModifierDefinition> FindGadget(const std::string& name, bool isCarried) {
  const auto gadget = Find(ItemRegistry::Instance()->AllGadgets(), name);
  // An empty gadget passes through here as well, because Find has already logged it and a second
  // message would need its DisplayName.
  if (!gadget || gadget->statFlag == isCarried) return gadget;
  Log::Error(Text(gadget->DisplayName(), isCarried ? " is used and not carried, see GiveGadget"
                                                   : " is carried and not used, see AddCarried"));
  return {};
}

// Keeps the registry's order. The predicate gets the item itself, not its Ref.
std::vector<std::string> Names(const auto& items, auto fits) {
  std::vector<std::string> names;
  for (auto& item : Alive(items))
    if (fits(item)) names.push_back(item.Id());
  return names;
}

}  // namespace

// ---- His health --------------------------------------------------------------------------------

void DebugCommands::HealPlayer() {
  Player().damageHandler->HealToFull();
  SharedHelpers::LogAnswer("The player is well");
}

/// Elsewhere nothing hurts him.
static bool IsInLevel() {
  // Asked once and kept, so that the message and the returned answer can't disagree.
  const bool isPlayed = LevelManager::CanAct();
  if (!isPlayed) Log::Error("No level is being played");
  return isPlayed;
}

// Zero is let through; only negative amounts are refused, since they would turn the damage into
// healing. The amount goes to the handler as it is, and ShownHealth converts it for the message
// alone.
void DebugCommands::DamagePlayer(int amount) {
  if (amount < 0) return Log::Error("Use HealPlayer to heal");
  if (!IsInLevel()) return;
  Player().damageHandler->TakeDamageDirect(amount);
  SharedHelpers::LogAnswer(Text(
      "The player has lost ", TextFormat::ShownHealth(static_cast<float>(amount)), " hit points"));
}

void DebugCommands::SetMaxHealth(int value) {
  if (value < 1) return Log::Error("Nobody lives without hit points");
  // The maximum has to be set before HealToFull, which would otherwise fill him up to the old one.
  Player().damageHandler->maxHealth = static_cast<float>(value);
  Player().damageHandler->HealToFull();
  SharedHelpers::LogAnswer(
      Text("The player has ", TextFormat::ShownHealth(static_cast<float>(value)), " hit points"));
}

void DebugCommands::KillPlayer() {
  if (!IsInLevel()) return;
  PlayerCharacter& player = Player();
  // Marks the protection from a lethal blow as spent, so that it can't save him from the one
  // below. Health is then put at 1, so that a single point is enough (1 - 1 = 0), and death comes
  // through the same damage call that DamagePlayer uses.
  player.lethalProtectionUsed = true;
  player.damageHandler->health = 1;
  player.damageHandler->TakeDamageDirect(1);
  SharedHelpers::LogEvent("The player is dead");
}

// ---- What he carries ---------------------------------------------------------------------------

void DebugCommands::AddCurrency(int amount) {
  // A negative amount takes coins away, but no more than he has: with 30 coins and an amount of
  // -50, max(-50, -30) gives -30 and leaves 0. The answer reads the profile again, so it shows the
  // balance after the change.
  const int has = SaveManager::Instance()->profile.currency;
  SaveManager::Instance()->AddCurrency(std::max(amount, -has));
  SharedHelpers::LogAnswer(
      Text("The player has ", SaveManager::Instance()->profile.currency, " coins"));
}

// Shared by RefillAmmo and EmptyAmmo. It goes through every WeaponController found below the
// player, not just equipSlots. Holders with nothing in them are skipped, since the full count is
// read from the held item.
static void SetAmmo(bool full) {
  const auto holders = Player().GetComponentsInChildren<WeaponController>(true);
  for (WeaponController& holder : Alive(holders))
    if (holder.heldItem) holder.SetAmmo(full ? holder.heldItem->StartingAmmo() : 0);
}
void DebugCommands::RefillAmmo() {
  SetAmmo(true);
  SharedHelpers::LogAnswer("All is loaded");
}
void DebugCommands::EmptyAmmo() {
  SetAmmo(false);
  SharedHelpers::LogAnswer("All is empty");
}

// Each slot draws for itself, so two slots may get the same weapon, and a slot may draw the one it
// already holds. With an empty registry at() throws instead of reading past the end.
static void EquipAtRandom() {
  const auto weapons = ItemRegistry::Instance()->AllWeapons();
  for (WeaponController& slot : Alive(Player().equipSlots))
    slot.EquipPrimary(weapons.at(Random::Range(0, static_cast<int>(weapons.size()))));
}
void DebugCommands::RandomWeapons() {
  EquipAtRandom();
  SharedHelpers::LogAnswer("The player has other weapons");
}
void DebugCommands::RandomWeaponsAgain() {
  EquipAtRandom();
  SharedHelpers::LogAnswer("And others again");
}

// Slot 2 asks for index 1. There is no range check here: GetEquipSlot has to return nothing for an
// index outside the slots, and the error then names the valid range.
static Ref<WeaponController> Hand(int slot) {
  const auto hand = Player().GetEquipSlot(slot - 1);
  if (!hand)
    Log::Error(Text("There is no slot ", slot, "; they are 1 to ", Player().equipSlots.size()));
  return hand;
}

void DebugCommands::GiveWeapon(const std::string& name, int slot) {
  const auto hand = Hand(slot);
  // The name is looked up only once the slot is known to exist, so a wrong slot gives one error
  // and not two.
  const auto weapon = hand ? Find(ItemRegistry::Instance()->AllWeapons(), name) : nullptr;
  if (!weapon) return;
  hand->EquipPrimary(weapon);
  SharedHelpers::LogAnswer(Text("Slot ", slot, " holds ", weapon->DisplayName()));
}

void DebugCommands::GiveGadget(const std::string& name, int slot) {
  // The slot is a parameter as in GiveWeapon, though 1 is the only value accepted.
  if (slot != 1) return Log::Error(Text("There is no slot ", slot, "; a gadget has slot 1"));
  const auto gadget = FindGadget(name, false);
  if (!gadget) return;
  Player().slotContainer->EquipSecondary(gadget);
  SharedHelpers::LogAnswer(Text("The player uses ", gadget->DisplayName()));
}

// Replaces one carried item and keeps its place in the row. Both the old item and the new gadget
// are looked up before anything is removed, so a wrong index or name costs the player nothing.
void DebugCommands::GiveCarried(const std::string& name, int index) {
  PlayerCharacter& player = Player();
  const auto holder = player.GetItemAt(index - 1);
  if (!holder) return Log::Error(Text("The player carries no item ", index));
  const auto gadget = FindGadget(name, true);
  if (!gadget) return;
  player.RemoveCarriedItem(holder->HeldGadget());  // with all that it gave him
  player.AddCarriedItem(gadget);
  auto& items = player.carriedItems;
  // AddCarriedItem has put the new gadget at the end; this moves it to the freed place and shifts
  // the later ones back by one. With A B C and index 2, removing B leaves A C, adding D gives A C
  // D, and the rotation makes it A D C. It relies on the new item being last.
  std::rotate(items.begin() + index - 1, items.end() - 1, items.end());
  SharedHelpers::LogAnswer(Text("Item ", index, " is ", gadget->DisplayName()));
}

void DebugCommands::AddCarried(const std::string& name) {
  const auto gadget = FindGadget(name, true);
  if (!gadget) return;
  Player().AddCarriedItem(gadget);
  SharedHelpers::LogAnswer(Text("The player carries ", gadget->DisplayName()));
}

void DebugCommands::GiveAllItems() {
  for (ContentDefinition& item : Alive(ItemPoolManager::Instance()->pool)) {
    // The cast gives null for anything that is not a gadget. Gadgets that work by being carried go
    // to the player himself; weapons, gadgets that are used and whatever else the pool holds go
    // into the run's record with their starting count.
    const Ref<StatModifierDefinition> gadget = dynamic_cast<StatModifierDefinition*>(&item);
    if (gadget && gadget->statFlag)
      Player().AddCarriedItem(gadget);
    else
      SaveManager::Run().AddOrUpdateEntry(&item, item.StartingAmmo());
  }
  SharedHelpers::LogAnswer("The player has everything");
}

std::vector<std::string> DebugCommands::ListWeapons() {
  return Names(ItemRegistry::Instance()->AllWeapons(), [](auto&) { return true; });
}
// Splits the gadgets with ListGadgetsWithCount by whether StartingAmmo is zero. The two tests are
// exact opposites, so a gadget belongs to one list or the other; change them together.
std::vector<std::string> DebugCommands::ListGadgetsWithoutCount() {
  return Names(ItemRegistry::Instance()->AllGadgets(),
               [](const auto& gadget) { return gadget.StartingAmmo() == 0; });
}
std::vector<std::string> DebugCommands::ListGadgetsWithCount() {
  return Names(ItemRegistry::Instance()->AllGadgets(),
               [](const auto& gadget) { return gadget.StartingAmmo() != 0; });
}

void DebugCommands::GrantFixedEntries() {
  RunInventory& inventory = *RunInventory::Instance();
  // Adds a discovery only if its id is not there yet, so running the command again doesn't pile up
  // entries.
  const auto grant = [&](const std::string& name) {
    if (!inventory.ContainsId(name)) inventory.record.discoveries.push_back({name, 1});
  };
  for (const ContentDefinition& item : Alive(ItemPoolManager::Instance()->pool))
    grant(item.requiredDiscovery);
  for (const auto& character : ContentCatalog::GetAll()) grant(character->unlockKey);
  // Saved once, after both loops, rather than for each entry.
  inventory.Save();
  SharedHelpers::LogAnswer("Nothing is kept back any more");
}

// ---- Weapons ------------------------------------------------------------------------------------

void DebugCommands::HoldTrigger(int slot) {
  const auto hand = Hand(slot);
  if (!hand) return;
  // Flips the flag on that slot's controller, so the same command lets go again. Each slot has its
  // own.
  hand->scriptTriggerHeld = !hand->scriptTriggerHeld;
  SharedHelpers::LogBool("The trigger is held", hand->scriptTriggerHeld);
}

void DebugCommands::ShowAim(int slot) {
  // A wrong slot is reported by Hand; a slot without a weapon rig is passed over silently.
  if (const auto hand = Hand(slot); hand && hand->weaponRig) hand->weaponRig->ShowAimDebug();
}

void DebugCommands::ShowPivot(int slot) {
  static Static<std::vector<int>> shown;
  const auto hand = Hand(slot);
  const auto model =
      hand && hand->weaponRig ? hand->weaponRig->GetComponent<FirstPersonWeaponModel>() : nullptr;
  if (!model) return;
  // The list remembers by slot number which markers are on. erase returns how many it removed: on
  // the first call for slot 2 that is 0, so 2 is added and the marker shown; on the next it is 1,
  // so the marker is hidden. The return above comes first, so a slot without a model leaves the
  // list alone.
  const bool wasShown = std::erase(*shown, slot) > 0;
  if (!wasShown) shown->push_back(slot);
  model->SetPivotMarkerVisible(!wasShown);
}

void DebugCommands::ReportMarks() { FadingObjectRegistry::LogReport(); }

void DebugCommands::LimitMarks(int most) {
  const auto count = static_cast<float>(most);
  // Keeps the fade count at no more than half the new limit: with a limit of 100, a fade count of
  // 80 becomes 50, while 30 stays 30. It is never raised here, so a higher limit later does not
  // bring the 80 back.
  FadingObjectRegistry::SetFadeCount(std::min(FadingObjectRegistry::FadeCount(), count / 2));
  FadingObjectRegistry::SetMaxObjects(count);
  FadingObjectRegistry::LogReport();
}

// ---- Switches ----------------------------------------------------------------------------------

void DebugCommands::ToggleTargetSelector() {
  const auto selectors = FindObjectsOfType<ScreenTargetSelector>();
  if (selectors.empty()) return SharedHelpers::LogAnswer("Nobody looks for targets");
  // A reference, so the flip below reaches the selector itself. Only the first one found is
  // switched.
  bool& drawn = selectors.front()->debugDraw;
  drawn = !drawn;
  SharedHelpers::LogBool("Frames round targets", drawn);
}

void DebugCommands::ToggleUnlimitedHoverEnergy() {
  // The flag is a static of the class and not part of a player, so no player needs to exist to
  // switch it.
  unlimitedHoverEnergy = !*unlimitedHoverEnergy;
  SharedHelpers::LogBool("Hovering costs nothing", *unlimitedHoverEnergy);
}

void DebugCommands::ToggleFreeDash() {
  dashCostFree = !*dashCostFree;
  SharedHelpers::LogBool("Dashes cost nothing", *dashCostFree);
}

}  // namespace halvorn

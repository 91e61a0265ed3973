/*
 * Keeps one list of weapons and stat items and answers from it what is locked, for sale, worth
 * offering or to be drawn at random. Awake fills the pool before Start brings the saved profile up
 * to date, since that step walks the pool. What the player owns lies in the profile's ownedNames,
 * matched by id; what a run holds lies in its record. IsLocked is the base on which prices, offers
 * and draws are built. BuildOwnedRecords goes the other way and writes what the player holds into
 * the run record.
 */
#include "halvorn/run/choice/ItemPoolManager.h"

#include <algorithm>
#include <iterator>

#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ItemRegistry.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/world/items/ItemDisplayStand.h"

namespace halvorn {

DESCRIBE(ItemPoolManager, CALLS(RebuildPools))

void ItemPoolManager::Awake() {
  SingletonBehaviour::Awake();
  RebuildPools();
}

void ItemPoolManager::Start() {
  if (const auto saves = SaveManager::Instance()) RestoreRun(*saves);
}

void ItemPoolManager::RebuildPools() {
  pool.clear();
  const auto add = [&](const auto& items) {
    for (const auto& item : items) {
      // Find looks through what has been added so far, so the first item with an id stays and a
      // later one is left out. Ids have to be unique because saves refer to items by them alone.
      if (Find(item->Id()))
        Log::Error(Text("Two items are called ", item->Id()), item.Get());
      else
        pool.push_back(item);
    }
  };
  const auto registry = ItemRegistry::Instance();
  add(registry->weapons);
  add(registry->statItems);
  if (!CheatCommands::allContentPooled) return;
  add(registry->extraWeapons);
  add(registry->extraStatItems);
}

Ref<ContentDefinition> ItemPoolManager::Find(std::string_view id) const {
  const auto found =
      std::find_if(pool.begin(), pool.end(), [&](const auto& item) { return item->Id() == id; });
  return found == pool.end() ? Ref<ContentDefinition>() : *found;
}

bool ItemPoolManager::IsLocked(Ref<ContentDefinition> item) {
  if (item->unlockedByDefault) return false;
  const auto saves = SaveManager::Instance();
  // Without a save manager nobody can be shown to own a thing, so just the default items count as
  // unlocked.
  if (!saves) return true;
  const auto& owned = saves->profile.ownedNames;
  return std::find(owned.begin(), owned.end(), item->Id()) == owned.end();
}

bool ItemPoolManager::IsForSale(Ref<ContentDefinition> item) {
  const auto inventory = RunInventory::Instance();
  return !IsLocked(item) || (inventory && inventory->ContainsId(item->requiredDiscovery));
}

int ItemPoolManager::PriceOf(Ref<ContentDefinition> item) {
  // Coins; a middling run brings more. What is used up serves for a few fights only.
  constexpr int kMostToTakeAlong = 300, kMostForFewUses = 150;
  // A locked item costs its full price, an owned one is capped: at an unlockPrice of 500 that
  // makes 500 locked, 300 owned, and 150 owned if it is consumable. A price of 100 stays 100 in
  // each case.
  if (IsLocked(item)) return item->unlockPrice;
  return std::min(item->unlockPrice, item->IsConsumable() ? kMostForFewUses : kMostToTakeAlong);
}

bool ItemPoolManager::IsKnown(Ref<ContentDefinition> item) {
  const RunRecord* run = SaveManager::CurrentRun();
  return IsForSale(item) || (run && run->HasEntryFor(item));
}

/// Also what his kit has brought him and isn't his yet. He can't buy it until his run is over.
static bool IsWithHim(Ref<ContentDefinition> item) {
  const RunRecord* run = SaveManager::CurrentRun();
  return run && !run->runOver && run->HasEntryFor(item);
}

// As the item must be locked, IsForSale can hold here only through its requiredDiscovery in the
// inventory. Without a RunInventory there are therefore no offers.
static bool IsOffer(Ref<ContentDefinition> item) {
  return !item->excludedFromPools && !item->HasKind() && ItemPoolManager::IsLocked(item) &&
         ItemPoolManager::IsForSale(item) && !IsWithHim(item);
}

Ref<ContentDefinition> ItemPoolManager::FindCheapestOffer() const {
  Ref<ContentDefinition> best;
  for (const Ref<ContentDefinition>& item : pool)
    if (IsOffer(item) && (!best || item->unlockPrice < best->unlockPrice)) best = item;
  return best;
}

Ref<ContentDefinition> ItemPoolManager::FindCompanion() const {
  const SaveData& profile = SaveManager::Instance()->profile;
  const auto kit = SaveManager::Instance()->FindLastCharacter();  // brings his next time, too
  std::vector<Ref<ContentDefinition>> things;
  // Free things are left out, as there would be nothing to pay, and so is what the run or the last
  // character's kit brings anyway.
  std::ranges::copy_if(pool, std::back_inserter(things), [&](const auto& item) {
    return !item->excludedFromPools && !item->HasKind() && !IsLocked(item) &&
           item->unlockPrice > 0 && PriceOf(item) <= profile.currency && !IsWithHim(item) &&
           !kit->Contains(*item);
  });
  if (things.empty()) return nullptr;
  const RunRecord& run = profile.currentRun;
  // No random draw, so asking again on the same floor gives the same thing while the list is
  // unchanged. With seed 40 and five things, floor 2 takes index 2 and floor 3 index 3. Spending
  // coins can shorten the list and so change the choice.
  return things[static_cast<std::size_t>(run.seed + run.floor) % things.size()];
}

bool ItemPoolManager::WillBring(const ContentDefinition& item) {
  const auto saves = SaveManager::Instance();
  // Once a character is chosen, the run's own record tells what he has, and the last kit no longer
  // counts.
  if (!saves->profile.currentRun.definitionId.empty()) return false;
  const auto last = saves->FindLastCharacter();
  return last && last->Contains(item);
}

/// Whether the player has it, or a stand of this level shows it.
static bool IsInPlay(Ref<ContentDefinition> item) {
  const RunRecord* run = SaveManager::CurrentRun();
  if (run && (run->HasEntryFor(item) || ItemPoolManager::WillBring(*item))) return true;
  const auto level = LevelManager::Instance();
  if (!level) return false;
  for (const ItemDisplayStand& stand : Alive(level->itemStands))
    if (stand.GetShownItem() == item) return true;
  return false;
}

template <class T, class Fits>
Ref<T> ItemPoolManager::Pick(bool strict, Fits fits) const {
  std::vector<Ref<T>> candidates;
  for (const Ref<ContentDefinition>& item : pool) {
    // The pool mixes weapons and stat items; the cast keeps those of the type asked for.
    T* const candidate = dynamic_cast<T*>(item.Get());
    if (!candidate || !fits(*candidate) || item->HasKind() || item->excludedFromPools) continue;
    if (!IsLocked(item) && !(strict && IsInPlay(item))) candidates.push_back(candidate);
  }
  // The second try drops only the rule about what is in play; locked and excluded items stay out.
  // If two of three fitting weapons are in play, a strict draw leaves just the third; if all three
  // are, it may give any of them. It can't recurse further, as strict is false by then.
  if (candidates.empty() && strict) return Pick<T>(false, fits);
  return SharedHelpers::RandomElement(candidates);
}

Ref<StatModifierDefinition> ItemPoolManager::PickItem(bool statFlag, bool strict) const {
  return Pick<StatModifierDefinition>(
      strict, [&](const StatModifierDefinition& item) { return item.statFlag == statFlag; });
}

Ref<WeaponItem> ItemPoolManager::PickSecondaryItem(bool strict) const {
  return Pick<WeaponItem>(strict, [](const WeaponItem&) { return true; });
}

std::vector<Ref<ContentDefinition>> ItemPoolManager::TakeGifts() const {
  std::vector<Ref<ContentDefinition>> gifts;
  const auto saves = SaveManager::Instance();
  const auto inventory = RunInventory::Instance();
  if (!saves || !inventory) return gifts;
  for (const Ref<ContentDefinition>& item : pool) {
    const std::string& condition = item->requiredDiscovery;
    if (condition.empty() || !IsLocked(item) || !inventory->ContainsId(condition)) continue;
    // From here on IsLocked is false for this item, so a later call won't give it again. Nothing
    // is saved here; that is left to the caller.
    saves->profile.ownedNames.push_back(item->Id());
    gifts.push_back(item);
  }
  return gifts;
}

bool ItemPoolManager::VerifyOwned(Ref<ContentDefinition> item) {
  const auto refuse = [&](std::string_view why) {
    Log::Error(Text(item ? item->displayNameFallback : "An item", ' ', why), item.Get());
    return false;
  };
  // Has to come first, as the checks below read the item.
  if (!item) return refuse("is missing");
  if (IsLocked(item)) return refuse("is offered, but the player hasn't unlocked it");
  const auto inventory = RunInventory::Instance();
  if (item->unlockedByDefault && inventory && !inventory->ContainsId(item->requiredDiscovery))
    return refuse("is offered, but the player hasn't found what it takes");
  return true;
}

/// It lies with him though a hand or the pocket is empty: he wants it so, unless what was there is
/// used up.
static bool IsLeftAside(const Ref<ContentDefinition>& item) {
  const auto player = PlayerCharacter::Instance();
  // Weapons may go into any of the equipSlots, other items only into slotContainer, so each kind
  // is judged by its own places.
  const auto isFree = [](const auto& place) {
    return place && place->IsHoldingNothing() && !place->ranOut;
  };
  if (player->SequenceContains(item)) return false;
  return dynamic_cast<const WeaponItem*>(item.Get())
             ? std::ranges::any_of(player->equipSlots, isFree)
             : isFree(player->slotContainer);
}

void ItemPoolManager::BuildOwnedRecords() {
  RunRecord* const run = SaveManager::CurrentRun();
  const auto player = PlayerCharacter::Instance();
  // Between runs his hands are empty, and in his first frame they still are.
  if (!run || !player || !player->runMode || !player->HasStarted()) return;
  // What he takes in a level is his when he has won it. If he leaves, it lies there again.
  const auto level = LevelManager::Instance();
  // An empty loadout passes even in the middle of a level, so that a new run gets its first
  // record. This must be asked before the list is cleared below.
  if (level && level->timeRunning && !level->levelCleared && !run->loadout.empty()) return;
  player->RemoveSpentConsumables();  // or he would have them anew if he left the game now
  run->loadout.clear();
  for (const Ref<WeaponController>& held : player->GetItemSequence()) {
    if (held->IsFree() || held->HeldTool()) continue;
    const bool isElsewhere =
        std::ranges::count(run->loadout, held->heldItem->Id(), &ContentIdEntry::contentId) > 0;
    // A consumable held in two hands gets one loadout entry: the second hand only passes its ammo
    // on to the item's record. Other items held twice are listed twice.
    if (isElsewhere && held->heldItem->IsConsumable()) {  // from now on it is all in one hand
      run->AddOrUpdateEntry(held->heldItem, held->ammo, true);
      continue;
    }
    held->ReportHeldItem();
    run->loadout.push_back(ContentIdEntry::In(held->kind, held->heldItem->Id()));
  }
  const auto pools = Instance();
  for (RunItemEntry& entry : run->items) {
    const auto item = pools ? pools->Find(entry.itemId) : nullptr;
    if (!item) continue;
    if (!item->IsConsumable() && level && level->levelCleared)  // it recharges while he rides
      entry.amount = std::max(entry.amount, item->StartingAmmo());
    if (IsLeftAside(item))
      run->loadout.push_back(ContentIdEntry::In(WeaponSlotKind::Unassigned, entry.itemId));
  }
  if (const auto body = player->GetComponentInChildren<HealthComponent>())
    run->carriedValue = body->health;
}

void ItemPoolManager::RestoreRun(SaveManager& saves) {
  SaveData& profile = saves.profile;
  const auto player = PlayerCharacter::Instance();
  if (saves.HasRunInProgress() && player) {
    if (const auto character = saves.FindRunDefinition()) player->AssignProfile(character);
    // Written after the profile is assigned, so that nothing set there can replace the recorded
    // health.
    player->damageHandler->health = profile.currentRun.carriedValue;
    player->damageHandler->Rest();  // he may have left as soon as he had won
  }
  // The lists are saved and this runs at each start, so without the check they would grow every
  // time.
  const auto addOnce = [](std::vector<std::string>& names, const std::string& name) {
    if (std::find(names.begin(), names.end(), name) == names.end()) names.push_back(name);
  };
  for (const std::string& name : ContentRollSettings::Instance()->initialDiscoveries)
    addOnce(profile.discoveredNames, name);
  const auto kits = ContentCatalog::GetAll();
  if (std::ranges::none_of(kits, [](const auto& kit) { return kit->IsOwned(); }))
    addOnce(profile.discoveredNames, kits.front()->Name());  // or he could never go on
  // IsLocked passes these by their flag already; with the name in the profile, an item stays his
  // even if it loses that flag later.
  for (const Ref<ContentDefinition>& item : pool)
    if (item->unlockedByDefault) addOnce(profile.ownedNames, item->Id());
  // The returned list isn't needed, as the names are in the profile by then. It must come before
  // SaveRun, which is to write them out.
  TakeGifts();  // that came with a newer version, or were lost in a crash
  saves.SaveRun();
}

}  // namespace halvorn

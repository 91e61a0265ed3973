/*
 * Works out which thing lies in which hand or in the pocket when a level begins, and gives them to
 * the player. Foresee only plans and changes neither player nor record; Take carries the plan out,
 * and WillHold looks a single thing up in it. A run with a saved loadout is restored from its
 * record, once per Loadout; otherwise he gets what the run already holds, then his character's
 * starting things.
 */
#include "halvorn/player/items/Loadout.h"

#include <algorithm>
#include <utility>

#include "engine/base/Log.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/StatModifierDefinition.h"

namespace halvorn {

/// Into his hands. What his scene has given him, or what he has just bought, he keeps; where that
/// is in the way, the other thing is put away.
static void Give(PlayerCharacter& player, const Ref<ContentDefinition>& item) {
  RunRecord* run = SaveManager::CurrentRun();
  // A negative result counts as not taken: the thing goes into the run's record with its starting
  // ammo, unless it has an entry, which then stays as it is. Without a run nothing is recorded.
  if (player.GrantItem(item) < 0 && run && !run->HasEntryFor(item))
    run->AddOrUpdateEntry(item, item->StartingAmmo());
}

static void TakeStartingWeapons(PlayerCharacter& player) {
  for (const auto& weapon : player.characterDefinition->startingItems) Give(player, weapon);
}

static void TakeStartingItems(PlayerCharacter& player) {
  TakeStartingWeapons(player);
  for (const auto& gadget : player.characterDefinition->containerItems) Give(player, gadget);
  for (const auto& item : player.characterDefinition->heldItems) Give(player, item);
}

static Ref<ContentDefinition> Find(const std::string& id) {
  const auto pools = ItemPoolManager::Instance();
  return pools ? pools->Find(id) : nullptr;
}

/// It needs no place, then.
static bool WorksByItself(const ContentDefinition& item) {
  const auto* gadget = dynamic_cast<const StatModifierDefinition*>(&item);
  return gadget && gadget->statFlag;
}

static bool Fits(const WeaponController& place, const ContentDefinition& item) {
  if (WorksByItself(item)) return false;
  if (place.IsWeaponMode()) return dynamic_cast<const WeaponItem*>(&item);
  return dynamic_cast<const StatModifierDefinition*>(&item);
}

std::vector<Loadout::Place> Loadout::Foresee(const PlayerCharacter& player, const RunRecord& run) {
  std::vector<Place> places;
  for (WeaponController& hand : Alive(player.equipSlots)) places.push_back({&hand, {}});
  if (player.slotContainer) places.push_back({player.slotContainer, {}});
  const auto isTaken = [&](const auto& item) {
    return std::ranges::count(places, item, &Place::item) > 0;
  };
  const auto add = [&](const Ref<ContentDefinition>& item) {
    if (!item || isTaken(item)) return;
    // The first free place that fits wins, so hands are tried in the order of equipSlots and the
    // pocket last.
    const auto free = std::ranges::find_if(
        places, [&](const Place& it) { return !it.item && Fits(*it.holder, *item); });
    if (free != places.end()) free->item = item;
  };

  for (const ContentIdEntry& entry : run.loadout)
    for (Place& place : places)
      if (place.holder->kind == entry.Place()) place.item = Find(entry.contentId);
  // These wait until every place has been looked at. Say the record puts weapon A in the first of
  // two hands, where he holds B, and nothing in the second, where he holds C: C keeps its hand,
  // and B then finds none free.
  std::vector<Ref<ContentDefinition>> inTheWay;  // bought at the base, just now
  for (Place& place : places) {
    const Ref<ContentDefinition> held = place.holder->heldItem;
    if (place.holder->IsFree() || isTaken(held)) continue;
    if (place.item)
      inTheWay.push_back(held);
    else
      place.item = held;
  }
  for (const auto& item : inTheWay) add(item);
  // Ids that the loadout lists are skipped whatever their place, so one that was saved outside the
  // hands doesn't slip into a free one here.
  for (const RunItemEntry& entry : run.items)
    if (!std::ranges::count(run.loadout, entry.itemId, &ContentIdEntry::contentId))
      add(Find(entry.itemId));
  return places;
}

bool Loadout::WillHold(const Ref<ContentDefinition>& item) {
  if (WorksByItself(*item)) return true;
  const auto places = Foresee(*PlayerCharacter::Instance(), SaveManager::Run());
  return std::ranges::count(places, item, &Place::item) > 0;
}

static void TakeWhatIsHis(PlayerCharacter& player, const RunRecord& run) {
  for (const auto& [holder, item] : Loadout::Foresee(player, run))
    if (item) holder->Equip(item, run.AmountLeft(item->Id()));
  const auto carry = [&](const Ref<ContentDefinition>& item) {
    if (item && WorksByItself(*item))
      player.AddCarriedItem(dynamic_cast<StatModifierDefinition*>(item.Get()));
  };
  // The saved ones come first, in their saved order; the loop below adds the run's others and
  // skips what he already has.
  for (const ContentIdEntry& entry : run.loadout)
    if (entry.Place() == WeaponSlotKind::Carried) carry(Find(entry.contentId));
  const std::vector<RunItemEntry> entries = run.items;  // those that he takes are written anew
  for (const RunItemEntry& entry : entries)
    if (const auto item = Find(entry.itemId); !player.SequenceContains(item)) carry(item);
}

/// False when something of it doesn't exist: the run may be from another version of the game.
static bool IsWhole(const RunRecord& run) {
  const auto isMissing = [](const ContentIdEntry& entry) {
    if (entry.contentId.empty() || Find(entry.contentId)) return false;
    Log::Error(Text("The run has an item that doesn't exist: ", entry.contentId));
    return true;
  };
  // Counts instead of stopping at the first, so that each missing id is logged. An empty id
  // doesn't count as missing.
  return std::ranges::count_if(run.loadout, isMissing) == 0;
}

void Loadout::Take(PlayerCharacter& player) {
  RunRecord* run = SaveManager::CurrentRun();
  if (run && run->loadoutSaved && !run->loadout.empty()) {
    if (std::exchange(taken_, true)) return;
    TakeWhatIsHis(player, *run);
    const auto weapons = player.GetOwnSequence();
    if (!IsWhole(*run) && std::ranges::all_of(weapons, &WeaponController::IsHoldingNothing))
      TakeStartingWeapons(player);  // or he would stand there with empty hands
    return;
  }
  if (run) TakeWhatIsHis(player, *run);
  TakeStartingItems(player);
  if (!run) return;
  // Sets taken_ as well, so that a later call that finds a filled loadout doesn't equip him again
  // from the record.
  run->loadoutSaved = taken_ = true;
  ItemPoolManager::BuildOwnedRecords();
  // Copied last, so that the receipt also has the entries that Give has just added.
  run->kitReceipt.items = run->items;
}

}  // namespace halvorn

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

/// False when something of it doesn't exist: the run may be from another version of the game.
static bool RestoreLoadout(PlayerCharacter& player, const RunRecord& run) {
  const auto items = ItemPoolManager::Instance();
  std::vector<Ref<ContentDefinition>> bought;  // at the base, just now
  bool isWhole = true;
  for (const ContentIdEntry& entry : run.loadout) {
    if (entry.contentId.empty()) continue;
    const auto item = items ? items->Find(entry.contentId) : nullptr;
    if (!item) {
      Log::Error(Text("The run has an item that doesn't exist: ", entry.contentId), &player);
      isWhole = false;
      continue;
    }
    const WeaponSlotKind kind = entry.Place();
    if (kind == WeaponSlotKind::Unassigned) continue;  // he has left it aside
    if (kind == WeaponSlotKind::Carried)
      player.AddCarriedItem(dynamic_cast<StatModifierDefinition*>(item.Get()));
    else if (const auto holder = player.GetHolderForKind(kind)) {
      if (!holder->IsHoldingNothing()) bought.push_back(holder->heldItem);
      holder->Equip(item, run.AmountLeft(entry.contentId));
    } else {
      Log::Error(Text("The run has ", entry.contentId, " where nothing can be"), &player);
    }
  }
  for (const Ref<ContentDefinition>& item : bought) {
    if (item->IsConsumable() && player.SequenceContains(item)) continue;  // with what he had
    // Or he has put it away: the run's record knows it already.
    player.GrantItem(item, run.AmountLeft(item->Id()));
  }
  return isWhole;
}

/// What the run has besides goes where there is room, unless he has left it aside: it may have been
/// bought at the base before the game was left.
static void TakeTheRest(PlayerCharacter& player, const RunRecord& run) {
  const auto pools = ItemPoolManager::Instance();
  const std::vector<RunItemEntry> entries = run.items;  // those that he takes are written anew
  for (const RunItemEntry& entry : entries) {
    const auto item = pools ? pools->Find(entry.itemId) : nullptr;
    if (std::ranges::count(run.loadout, entry.itemId, &ContentIdEntry::contentId)) continue;
    if (item && !player.SequenceContains(item)) player.GrantItem(item, entry.amount);
  }
}

void Loadout::Take(PlayerCharacter& player) {
  RunRecord* run = SaveManager::CurrentRun();
  if (run && run->loadoutSaved && !run->loadout.empty()) {
    if (std::exchange(taken_, true)) return;
    const bool isWhole = RestoreLoadout(player, *run);
    TakeTheRest(player, *run);
    const auto weapons = player.GetOwnSequence();
    if (!isWhole && std::ranges::all_of(weapons, &WeaponController::IsHoldingNothing))
      TakeStartingWeapons(player);  // or he would stand there with empty hands
    return;
  }
  if (run) TakeTheRest(player, *run);
  TakeStartingItems(player);
  if (!run) return;
  run->loadoutSaved = taken_ = true;
  ItemPoolManager::BuildOwnedRecords();
  run->kitReceipt.items = run->items;
}

}  // namespace halvorn

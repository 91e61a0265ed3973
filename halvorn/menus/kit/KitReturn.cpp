/*
 * Keeps a receipt in the current run of what he had before he took a kit, compares him with it,
 * and undoes the taking. Prepare copies the items and the character, so it has to run before the
 * kit changes either. IsPossible only reads; GiveBack uses the receipt up and doesn't ask
 * IsPossible itself, so the caller must.
 */
#include "halvorn/menus/kit/KitReturn.h"

#include <algorithm>
#include <utility>

#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn::KitReturn {

void Prepare(const ContentCatalog& kit) {
  SaveData& profile = SaveManager::Instance()->profile;
  profile.currentRun.kitReceipt = {.kit = kit.Name(),
                                   .items = {},
                                   .itemsBefore = profile.currentRun.items,
                                   .characterBefore = profile.lastCharacter};
}

/// In his hands, or else put away; below 0 if it is gone.
static float AmountOf(const std::string& id, const RunRecord& run, const PlayerCharacter& player) {
  // What he holds counts before the record: the first holder with this item decides, even if it is
  // empty.
  for (const auto& holder : player.GetItemSequence())
    if (holder->heldItem->Id() == id) return holder->ammo;
  return run.AmountLeft(id);
}

bool IsPossible() {
  const RunRecord* run = SaveManager::CurrentRun();
  const auto player = PlayerCharacter::Instance();
  if (!run || !player || run->kitReceipt.kit.empty()) return false;
  const auto kit = SaveManager::Instance()->FindRunDefinition();
  // Less than he came with. He may have room for more, which is empty at first.
  if (kit && player->damageHandler->health < kit->hitPoints) return false;
  const auto& given = run->kitReceipt.items;
  // The number of items must match as well, so one picked up since rules it out. More of an item
  // than he was given is fine, less isn't: 11 of 12 is too few.
  return run->items.size() == given.size() && std::ranges::all_of(given, [&](const auto& item) {
           return AmountOf(item.itemId, *run, *player) >= item.amount;
         });
}

void GiveBack() {
  SaveManager& saves = *SaveManager::Instance();
  SaveData& profile = saves.profile;
  RunRecord& run = profile.currentRun;
  // Taken out and cleared in one step, so IsPossible is false from here on.
  const KitReceipt receipt = std::exchange(run.kitReceipt, {});
  const auto kit = saves.FindRunDefinition();
  run.items = receipt.itemsBefore;
  run.loadout.clear();
  run.loadoutSaved = false;
  run.definitionId.clear();
  // Nothing erased means that he didn't buy it in this run: the records are written without paying
  // any coins back.
  if (!kit || std::erase(run.kitsBought, kit->Name()) == 0) return saves.WriteProfile();
  std::erase(profile.discoveredNames, kit->Name());
  profile.lastCharacter = receipt.characterBefore;
  // Comes last, so that the changes above are stored with the coins. With 300 coins and a kit
  // worth 200 he has 500 again.
  saves.SetCurrency(profile.currency + kit->valueA);  // stores it all at once
}

}  // namespace halvorn::KitReturn

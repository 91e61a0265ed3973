/*
 * Lists the save slots with a summary of each, switches between them, and keeps labels that name
 * the slot in use up to date. A choice made in SelectSlot changes SaveFiles::CurrentSlot, then
 * reloads options and run inventory in a chain of callbacks. At its end ProfileReloaded is raised,
 * which makes both the slot list and the labels refresh.
 */
#include "halvorn/menus/pages/ProfileSlotPage.h"

#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/util/TextFormat.h"

namespace halvorn {

DESCRIBE(ProfileSlotPage, FIELDS(slotEntries), CALLS(SelectSlot))
DESCRIBE(SaveSlotLabel, FIELDS(label, text))

constexpr const char* kProfile = "profile";

void ProfileSlotPage::Start() {
  GameplayMenuPage::Start();
  SaveManager::ProfileReloaded.AddListener(Bind<&ProfileSlotPage::RefreshSlots>(this));
}

void ProfileSlotPage::Open() {
  const auto slot = static_cast<std::size_t>(*SaveFiles::CurrentSlot);
  // Set before the base class opens the page, so that the row of the current slot can be the one
  // chosen; a value already there is kept.
  if (!opensWith && slot < slotEntries.size())
    opensWith = slotEntries[slot]->GetComponentInParent<SelectableElement>(true);
  GameplayMenuPage::Open();
  RefreshSlots();  // a damaged profile is told of on a page above this one
}

void ProfileSlotPage::RefreshSlots() {
  SaveManager::Instance()->StoreAgain();
  for (int slot = 0; slot < static_cast<int>(slotEntries.size()); ++slot) {
    const Ref<Label> entry = slotEntries[slot];
    if (!entry) continue;
    // The current slot is described from memory, the others from their files as each read
    // finishes.
    if (slot == *SaveFiles::CurrentSlot)
      entry->text = Describe(slot, &SaveManager::Instance()->profile);
    else
      SaveFiles::ReadSlotAsync<SaveData>(
          kProfile,
          [entry, slot](const SaveData* stored) {
            // The label may be gone by the time the read ends.
            if (entry) entry->text = Describe(slot, stored);
          },
          slot);
  }
}

std::string ProfileSlotPage::Describe(int slot, const SaveData* profile) {
  const int number = slot + 1;  // as players count
  constexpr auto kCategory = Localizer::kDefaultCategory;
  if (!profile || profile->playTime == 0)  // he may only have chosen it
    return Format(Localizer::Translate("Empty profile", kCategory,
                                       "Profile {0}\n<size=24>Nobody has played here yet</size>"),
                  number);
  // Stays empty without a run, so {4} adds nothing to the summary.
  std::string run;
  if (profile->HasRunInProgress())
    run = Text(" · ", Format(Localizer::Translate("Floor {0}"), profile->currentRun.floor));
  return Format(Localizer::Translate("Profile summary", kCategory,
                                     "Profile {0}\n<size=24>{1} · {2} · Coins: {3}{4}</size>"),
                number, profile->LastSavedText(), profile->PlayTimeText(),
                TextFormat::FormatNonZero(profile->currency), run);
}

void ProfileSlotPage::SelectSlot(int slot) {
  const auto saves = SaveManager::Instance();
  saves->StoreAgain();
  if (!SaveFiles::IsStored(SaveFiles::CurrentSlot)) return;  // he would lose what isn't
  SaveFiles::CurrentSlot = slot;
  // Saved before the reload below, which could otherwise bring back the old slot.
  saves->options.saveSlot = slot;
  saves->options.Save();
  Log::Info(Text("The player chose profile ", slot));
  Back();
  saves->ReloadOptions(Bind<&ProfileSlotPage::OnProfileLoaded>());
}

// Second link of the chain: the event is handed on as a callback, to be raised once the inventory
// has reloaded.
void ProfileSlotPage::OnProfileLoaded() {
  RunInventory::Instance()->Reload(Bind<&GameEvent::Raise>(&SaveManager::ProfileReloaded));
}

void SaveSlotLabel::Start() {
  const auto refresh = Bind<&SaveSlotLabel::Refresh>(this);
  SaveManager::ProfileReloaded.AddListener(refresh, {.alwaysActive = true});
  Localizer::LanguageChanged.AddListener(refresh, {.alwaysActive = true});
  Refresh();
}

void SaveSlotLabel::Refresh() { label->text = Name(text); }

std::string SaveSlotLabel::Name(std::string_view text) {
  // Slots count from 0, players from 1: slot 0 reads "Profile 1".
  return Format(Localizer::Translate(text), *SaveFiles::CurrentSlot + 1);
}

}  // namespace halvorn

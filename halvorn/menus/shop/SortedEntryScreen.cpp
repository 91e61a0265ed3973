/*
 * Gathers items into groups by kind and lets the player walk through them, either the run's saved
 * items in separate weapon and gadget lists or the item pool in one catalogue list. Build has to
 * run before OpenForSlot or OpenCatalogue, which only pick a list, a group and a row from what it
 * gathered. A change of group goes through ShowCurrentGroup, which spawns the rows anew; a change
 * of row needs only RefreshSelection, which scrolls and fills the texts. Update then glides the
 * rows to their place. Confirm and Purchase act on CurrentItem, which follows from the group and
 * row indices.
 */
#include "halvorn/menus/shop/SortedEntryScreen.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Language.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/menus/kit/EquipmentSlotPanel.h"
#include "halvorn/menus/kit/ScrollMenuScreen.h"
#include "halvorn/menus/shop/EntryDetailPanel.h"
#include "halvorn/menus/shop/RewardPresentation.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/items/Loadout.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(SortedEntryScreen,
         FIELDS(catalogueMode, groupPrefab, rowPrefab, weaponsPanel, gadgetsPanel, cataloguePanel,
                weaponsBar, gadgetsBar, catalogueBar, groupTitle, rowContainer, scrollTrack,
                scrollThumb, rowBaseY, rowStep, groupStep, visibleRows, visibleGroups, nameText,
                descriptionText, subtitleText, textPanel, textPanelMargin, backgroundGroups),
         CALLS(PreviousGroup, NextGroup, Confirm), MUST_HAVE(scrollTrack, scrollThumb))

void SortedEntryScreen::Awake() {
  detailPanel = GetComponent<EntryDetailPanel>();
  // FitTexts shifts the description from this first position each time. Starting from its current
  // one would add up the shifts of earlier items.
  if (const auto place = RectTransform::Of(*descriptionText))
    descriptionHome_ = place->AnchoredPosition();
}

// ---- What there is -----------------------------------------------------------------------------

SortedEntryScreen::Groups& SortedEntryScreen::ListForItem(Ref<ContentDefinition> item) {
  // Whatever is not a WeaponItem counts as a gadget.
  return dynamic_cast<WeaponItem*>(item.Get()) ? weaponGroups_ : gadgetGroups_;
}

// Clearing goes by these lists too, so catalogueMode has to stay the same from Build to Clear, or
// the groups of the other mode stay spawned.
std::vector<SortedEntryScreen::Groups*> SortedEntryScreen::ActiveLists() {
  if (catalogueMode) return {&catalogueGroups_};
  return {&weaponGroups_, &gadgetGroups_};
}

void SortedEntryScreen::Build() {
  ClearGroups();
  const auto pools = ItemPoolManager::Instance();
  const auto settings = GameSettings::Instance();
  if (catalogueMode) {
    for (const Ref<ContentDefinition>& item : pools->pool)
      if (!item->HasKind() && !item->excludedFromPools)
        AddItem(catalogueGroups_, cataloguePanel, item);
    // Set before Sort, which reads this flag to decide whether known items go first.
    for (SortedEntryGroup& group : Alive(catalogueGroups_)) group.catalogue = true;
    return Sort(catalogueGroups_);
  }
  for (const RunItemEntry& entry : SaveManager::Run().items) {
    const auto item = pools ? pools->Find(entry.itemId) : nullptr;  // scenes to try things in
    if (!item || item->HasKind()) continue;
    const auto* gadget = dynamic_cast<StatModifierDefinition*>(item.Get());
    if (gadget && gadget->statFlag) continue;  // needs no place
    AddItem(ListForItem(item), gadget ? gadgetsPanel : weaponsPanel, item);
  }
  Sort(weaponGroups_);
  Sort(gadgetGroups_);
  // Added after sorting, which would otherwise move these groups in among the others.
  AddDefaultGroup(weaponGroups_, weaponsPanel, settings->defaultWeapon);
  AddDefaultGroup(gadgetGroups_, gadgetsPanel, settings->defaultGadget);
}

void SortedEntryScreen::AddItem(Groups& list, Ref<CanvasGroup> panel, Ref<ContentDefinition> item) {
  // One group for each kind in a list: later items of the same kind join the group that the first
  // one made.
  auto group = std::ranges::find_if(list, [&](const auto& it) { return it->key == item->kind; });
  if (group == list.end()) {
    list.push_back(ObjectPool::SpawnFromComponent(groupPrefab, Ref(panel->transform)));
    // push_back may move the list's storage, so the iterator is taken anew.
    group = list.end() - 1;
    (*group)->transform->SetLocalScale(Vector3::One);
    (*group)->SetCategory(item->kind);
  }
  (*group)->items.push_back(item);
}

void SortedEntryScreen::Sort(Groups& list) {
  const auto before = [](const auto& a, const auto& b) {
    return ContentDefinition::Before(*a, *b);
  };
  for (SortedEntryGroup& group : Alive(list)) {
    auto& items = group.items;
    std::ranges::stable_sort(items, before);
    // Known items move to the front, and both parts keep their sorted order: A, B, C, D with only
    // B and D known become B, D, A, C.
    if (group.catalogue)
      std::stable_partition(items.begin(), items.end(), &ItemPoolManager::IsKnown);
    group.RefreshCount();
  }
  std::ranges::stable_sort(
      list, [](const auto& a, const auto& b) { return SortedEntryGroup::Before(*a, *b); });
  // Sending each group to the end in turn leaves the siblings in the order of the list.
  for (SortedEntryGroup& group : Alive(list)) group.transform->SetAsLastSibling();
}

/// Whoever wants an empty hand finds it last.
void SortedEntryScreen::AddDefaultGroup(Groups& list, Ref<CanvasGroup> panel,
                                        Ref<ContentDefinition> item) {
  if (!item) return;
  AddItem(list, panel, item);
  // The last group is the new one as long as no earlier group has this item's kind.
  list.back()->RefreshCount();
  list.back()->transform->SetAsLastSibling();
}

void SortedEntryScreen::Clear() { ClearGroups(); }

void SortedEntryScreen::ClearGroups() {
  // Rows are found through their groups, so they have to go before the lists are emptied.
  DespawnRows();
  for (Groups* list : ActiveLists()) {
    for (SortedEntryGroup& group : Alive(*list)) {
      group.Clear();
      ObjectPool::DespawnObject(group.gameObject);
    }
    // currentGroups_ may still point to this list. It is empty now, so CurrentGroup gives none.
    list->clear();
  }
}

void SortedEntryScreen::DespawnRows() {
  // Goes through all groups and not just the current one, because groupIndex_ may already stand on
  // the new group when ShowCurrentGroup calls this.
  for (Groups* list : ActiveLists())
    for (SortedEntryGroup& group : Alive(*list)) {
      for (SortedEntryRow& row : Alive(group.rows)) {
        row.Deselect();
        ObjectPool::DespawnObject(row.gameObject);
      }
      group.rows.clear();
    }
}

// ---- Opening -----------------------------------------------------------------------------------

void SortedEntryScreen::ShowList(Ref<ContentDefinition> item) {
  const bool showsWeapons = dynamic_cast<WeaponItem*>(item.Get());
  for (const auto& panel : {weaponsPanel, gadgetsPanel}) {
    // For a gadget showsWeapons is false: the weapons panel gives true == false and is hidden, the
    // gadgets panel gives false == false and is shown.
    const bool isShown = (panel == weaponsPanel) == showsWeapons;
    panel->SetAlpha(isShown);
    // A panel with no alpha could still catch clicks meant for the other one.
    panel->interactable = panel->blocksRaycasts = isShown;
  }
  currentGroups_ = &ListForItem(item);
  currentBar_ = showsWeapons ? weaponsBar : gadgetsBar;
}

void SortedEntryScreen::OpenForSlot(Ref<EquipmentSlotPanel> slot) {
  targetSlot_ = slot;
  const auto item = slot->ShownItem();
  // An empty slot is still remembered as the target, but no list is opened for it.
  if (!item) return;
  ShowList(item);
  const auto& groups = *currentGroups_;
  const auto group =
      std::ranges::find_if(groups, [&](const auto& it) { return it->key == item->kind; });
  // A kind without a group falls back to the first one, so the list needs at least one group here.
  groupIndex_ = group == groups.end() ? 0 : static_cast<int>(group - groups.begin());
  const auto& items = groups.at(groupIndex_)->items;
  const auto place = std::ranges::find(items, item);
  // An item that is not in the group gives -1, which ShowCurrentGroup turns into the first row.
  rowIndex_ = place == items.end() ? -1 : static_cast<int>(place - items.begin());
  ShowCurrentGroup();
  SoundLibrary::PlayMenuOpen();
}

void SortedEntryScreen::OpenCatalogue() {
  currentGroups_ = &catalogueGroups_;
  currentBar_ = catalogueBar;
  cataloguePanel->SetAlpha(1);
  // Stays like this when there is no offer, or when the offer is in none of the groups.
  groupIndex_ = rowIndex_ = 0;
  if (const auto offer = ItemPoolManager::Instance()->FindCheapestOffer())
    for (std::size_t i = 0; i < catalogueGroups_.size(); ++i) {
      const auto& items = catalogueGroups_[i]->items;
      const auto place = std::ranges::find(items, offer);
      if (place == items.end()) continue;
      groupIndex_ = static_cast<int>(i);
      rowIndex_ = static_cast<int>(place - items.begin());
    }
  ShowCurrentGroup();
  SoundLibrary::PlayMenuOpen();
}

// ---- Choosing ----------------------------------------------------------------------------------

Ref<SortedEntryGroup> SortedEntryScreen::CurrentGroup() const {
  const bool isThere =
      currentGroups_ && groupIndex_ >= 0 && groupIndex_ < static_cast<int>(currentGroups_->size());
  return isThere ? (*currentGroups_)[groupIndex_] : nullptr;
}

Ref<SortedEntryRow> SortedEntryScreen::CurrentRow() const {
  const auto group = CurrentGroup();
  // Counts rows and not items, so nothing is selected while the rows are despawned.
  const bool isThere = group && rowIndex_ >= 0 && rowIndex_ < static_cast<int>(group->rows.size());
  return isThere ? group->rows[rowIndex_] : nullptr;
}

Ref<ContentDefinition> SortedEntryScreen::CurrentItem() const {
  const auto row = CurrentRow();
  return row ? row->item : nullptr;
}

void SortedEntryScreen::StepGroup(int step) {
  const int count = currentGroups_ ? static_cast<int>(currentGroups_->size()) : 0;
  for (int tries = 0; tries < count; ++tries) {
    // Adding count keeps the remainder from going negative: from group 0 of 4, a step of -1 gives
    // (0 - 1 + 4) % 4 = 3. Groups with a count of 0 are passed over, and after count tries the
    // index is back where it began. An empty list never reaches the division.
    groupIndex_ = (groupIndex_ + step + count) % count;
    CurrentGroup()->RefreshCount();
    if (CurrentGroup()->count > 0) break;
  }
  rowIndex_ = 0;
  ShowCurrentGroup();
  SoundLibrary::PlayOptionCue();
}

void SortedEntryScreen::SelectGroup(Ref<SortedEntryGroup> group) {
  const auto place = std::ranges::find(*currentGroups_, group);
  // A group of another list, or the one already chosen, changes nothing and makes no sound.
  if (place == currentGroups_->end() || group == CurrentGroup()) return;
  groupIndex_ = static_cast<int>(place - currentGroups_->begin());
  rowIndex_ = 0;
  ShowCurrentGroup();
  SoundLibrary::PlayOptionCue();
}

void SortedEntryScreen::SelectRow(Ref<SortedEntryRow> row) {
  const auto& rows = CurrentGroup()->rows;
  const auto place = std::ranges::find(rows, row);
  const int index = static_cast<int>(place - rows.begin());
  // The lookup is checked first, so an unknown row leaves rowIndex_ alone. Otherwise the new index
  // is stored, and choosing the same row again ends here.
  if (place == rows.end() || std::exchange(rowIndex_, index) == index) return;
  RefreshSelection();
}

void SortedEntryScreen::SelectItem(Ref<ContentDefinition> item) {
  const auto& items = CurrentGroup()->items;
  // An item that isn't found gives the size of the list, which ShowCurrentGroup clamps to the last
  // row.
  rowIndex_ = static_cast<int>(std::ranges::find(items, item) - items.begin());
  ShowCurrentGroup();
}

/// The first of so many neighbours that can be seen, with `index` among them.
static int Scroll(int first, int index, int visible) {
  // With 5 visible and index 7 the bounds are 3 and 7: a first of 0 becomes 3, 5 stays, 9 becomes
  // 7. An index of -1 gives 0. visible has to be at least 1, or the lower bound would pass the
  // upper one.
  return std::clamp(first, std::max(index - visible + 1, 0), std::max(index, 0));
}

void SortedEntryScreen::ShowCurrentGroup() {
  DespawnRows();
  const auto group = CurrentGroup();
  if (!group) return;
  for (SortedEntryGroup& each : Alive(*currentGroups_))
    &each == group.Get() ? each.ShowFull() : each.ShowDim();
  firstGroup_ = Scroll(firstGroup_, groupIndex_, visibleGroups);
  // The bar moves left by one step for each group scrolled past: with firstGroup_ 2 and a step of
  // 30, x is -60.
  currentBar_->SetAnchoredPosition({-firstGroup_ * groupStep, currentBar_->AnchoredPosition().y});
  groupTitle->text = ToUpper(Localizer::Translate(group->key, "Kinds"));

  for (const Ref<ContentDefinition>& item : group->items) {
    const auto row = ObjectPool::SpawnFromComponent(rowPrefab, Ref<Transform>(rowContainer));
    row->transform->SetLocalScale(Vector3::One);
    // A row from the pool may stand anywhere among its siblings; moving each to the end gives them
    // the order of the items.
    row->transform->SetAsLastSibling();
    row->screen = this;
    row->item = item;
    row->Refresh();
    group->rows.push_back(row);
  }
  const auto& rows = group->rows;
  const int count = static_cast<int>(rows.size());
  // Without rows the clamp below would get -1 as its upper bound.
  if (count == 0) return RefreshSelection();
  rowIndex_ = std::clamp(rowIndex_, 0, count - 1);
  for (int i = 0; i < count; ++i) {
    // The neighbours form a ring: of 3 rows, row 0 has row 2 before it, and row 2 has row 0 after
    // it. A single row is its own neighbour.
    rows[i]->previous = rows[(i + count - 1) % count];
    rows[i]->next = rows[(i + 1) % count];
    if (i != rowIndex_) rows[i]->Deselect();
  }
  if (!rows[rowIndex_]->IsSelected()) rows[rowIndex_]->Select();
  RefreshSelection();
  // A new group stands in its place at once instead of gliding there. This has to follow
  // RefreshSelection, which sets firstRow_.
  PlaceRows(RowsPlace());
}

// With firstRow_ 3, a step of 35 and a base of 0 the container stands at 105, which puts the
// fourth row on top.
float SortedEntryScreen::RowsPlace() const { return firstRow_ * rowStep + rowBaseY; }

/// Rows that were out of sight glide into it, also the first one after the last.
void SortedEntryScreen::Update() {
  constexpr float kHaste = 18, kNear = 0.5f;  // a second; canvas units
  const float height = rowContainer->AnchoredPosition().y, way = RowsPlace() - height;
  if (way == 0) return;
  // The share of the way left that is covered in this frame; the exponential makes the glide
  // equally fast at any frame rate. At 1/60 s it is 1 - exp(-0.3), about 0.26. Unscaled time keeps
  // it going while the game's time is slowed or stopped.
  const float part = 1 - std::exp(-kHaste * Time::unscaledDeltaTime);
  // The last bit is a jump to the exact place, so that the way becomes 0 and Update rests.
  PlaceRows(std::abs(way) < kNear ? RowsPlace() : height + way * part);
}

void SortedEntryScreen::PlaceRows(float height) {
  rowContainer->SetAnchoredPosition({rowContainer->AnchoredPosition().x, height});
  if (!scrollTrack || !scrollThumb) return;
  const auto group = CurrentGroup();
  const float seen = visibleRows / std::max<float>(group ? group->rows.size() : 0, visibleRows);
  // With 5 of 20 rows visible, seen is 0.25. Scrolled by 10 rows, top is 1 - 10 * 0.25 / 5 = 0.5,
  // and the thumb spans 0.25 to 0.5 of the track. At the last scroll place, 15, it reaches down to
  // 0.
  const float top = 1 - (height - rowBaseY) / rowStep * seen / visibleRows;
  scrollTrack->gameObject->SetActive(seen < 1);
  scrollThumb->SetAnchorMin({0, top - seen});
  scrollThumb->SetAnchorMax({1, top});
}

void SortedEntryScreen::RefreshSelection() {
  firstRow_ = Scroll(firstRow_, rowIndex_, visibleRows);
  const auto item = CurrentItem();
  if (!item) return;
  ShowTexts(*item);
  FitTexts();
  if (CurrentGroup()->IsSpecial()) return detailPanel->ShowEmptyHand();
  detailPanel->CancelHold();  // it was meant for another thing
  detailPanel->Refresh();
  if (const auto shop = RewardPresentation::Instance(); shop && catalogueMode)
    shop->ShowPreview(item);
}

void SortedEntryScreen::ShowTexts(ContentDefinition& item) {
  nameText->text = item.DisplayName();
  subtitleText->text = item.Subtitle();
  descriptionText->text = item.Description();
  // In the catalogue an unknown item keeps its name hidden, and its description tells of the
  // discovery it requires. The empty subtitle makes FitTexts leave out that line.
  if (!catalogueMode || ItemPoolManager::IsKnown(&item)) return;
  nameText->text = "?";
  subtitleText->text = "";
  descriptionText->text = RunInventory::Instance()->DescribeId(item.requiredDiscovery);
}

/// The panel grows with its texts, and the description follows the name.
void SortedEntryScreen::FitTexts() {
  // The heights read below have to belong to the new texts, not to those of the item before.
  Canvas::ForceUpdateCanvases();
  const auto name = RectTransform::Of(*nameText), subtitle = RectTransform::Of(*subtitleText);
  const auto description = RectTransform::Of(*descriptionText);
  float height = static_cast<float>(textPanelMargin) + name->Height();
  if (!subtitleText->text.empty()) height += subtitle->Height();
  Vector2 place = descriptionHome_;
  if (descriptionText->text.empty())
    place.y += description->Height();
  else
    height += description->Height();
  textPanel->SetSize(Axis::Vertical, height);
  // With the name at y -40, a name 20 high gives 20 and one 40 high gives 0: a name that is 20
  // higher lowers the description by 20.
  place.y += std::abs(name->AnchoredPosition().y) - name->Height();
  if (!subtitleText->text.empty()) place.y -= subtitle->Height();
  description->SetAnchoredPosition(place);
}

// ---- Into a place ------------------------------------------------------------------------------

bool SortedEntryScreen::IsInTargetSlot(Ref<ContentDefinition> item) const {
  return targetSlot_ && targetSlot_->ShownItem() == item;
}

std::string SortedEntryScreen::PlaceOf(Ref<ContentDefinition> item) const {
  const auto player = PlayerCharacter::Instance();
  const auto& slots = player->equipSlots;
  if (item->HasKind()) return {};
  // Places count from 1, and the first one that holds the item wins.
  for (std::size_t i = 0; i < slots.size(); ++i)
    if (slots[i] && slots[i]->heldItem == item) return Text(i + 1);
  return {};
}

bool SortedEntryScreen::CanSwapToSelected() const {
  const auto item = CurrentItem();
  return item && !catalogueMode && !item->HasKind() &&
         PlayerCharacter::Instance()->SequenceContains(item) && !IsInTargetSlot(item);
}

void SortedEntryScreen::Confirm() {
  // Here the detail panel takes over, and this screen does not go back.
  if (catalogueMode) return detailPanel->Submit();
  if (CanSwapToSelected()) {
    const auto& target = *targetSlot_->shown;
    // Item and ammo are copied before the first Equip changes what the target holds.
    const auto item = target.heldItem;
    const float ammo = target.ammo;
    Ref<WeaponController> other;
    for (const auto& holder : PlayerCharacter::Instance()->GetItemSequence())
      if (holder->heldItem == CurrentItem()) other = holder;
    // A consumable without ammo isn't handed on; the other hand is left empty. Otherwise the two
    // trade ammo as well: a target with 3 and another hand with 12 end up with 12 and 3.
    const bool isSpent = item->IsConsumable() && ammo <= 0;
    targetSlot_->shown->Equip(CurrentItem(), other->ammo);
    other->Equip(isSpent ? nullptr : item, isSpent ? -1 : ammo);
  } else {
    EquipSelected();
  }
  ScrollMenuScreen::Instance()->RefreshSlots();
  ScrollMenuScreen::Instance()->Back();
}

void SortedEntryScreen::EquipSelected() {
  const auto item = CurrentItem();
  if (IsInTargetSlot(item)) return;  // taken anew, it would forget what waits to be set off
  PlayerCharacter::Instance()->PutAway(*targetSlot_->shown);
  targetSlot_->shown->Equip(item, SaveManager::Run().AmountLeft(item->Id()));
  ScrollMenuScreen::Instance()->RefreshSlots();
}

// ---- For money ---------------------------------------------------------------------------------

/// What is bought for the pocket takes the place of what he found for it.
static Ref<ContentDefinition> InPocket() {
  // Looks through the foreseen loadout for the item paired with the player's slotContainer; none
  // if there is no such pair.
  const auto player = PlayerCharacter::Instance();
  for (const auto& [holder, item] : Loadout::Foresee(*player, SaveManager::Run()))
    if (holder == player->slotContainer) return item;
  return {};
}

void SortedEntryScreen::Purchase() {
  const auto item = CurrentItem();
  if (!item || !detailPanel->CanBuy()) return PlayDeniedCue();
  SaveManager& saves = *SaveManager::Instance();
  // Read before the purchase changes what is owned.
  const int price = ItemPoolManager::PriceOf(item);
  saves.profile.purchaseMade = true;
  if (ItemPoolManager::IsLocked(item)) {
    saves.profile.ownedNames.push_back(item->Id());
    ShowNotice(Format(Localizer::Translate("{0} is yours"), item->DisplayName()));
  }
  // Compared with the pocket after AcquireItem, to tell the player when the purchase has pushed
  // something else out.
  const auto before = InPocket();
  PlayerCharacter::Instance()->AcquireItem(item);
  if (before && before != InPocket())
    ShowNotice(Format(Localizer::Translate("{0} is put away"), before->DisplayName()), kNewsTime);
  saves.SpendCurrency(price);  // stores it all at once: nobody pays for nothing
  RunInventory::CheckUnlockAchievements();
  // Ownership and money have changed, which can matter to the other rows as well as to the one
  // bought.
  for (SortedEntryRow& row : Alive(CurrentGroup()->rows)) row.Refresh();
  RefreshSelection();
}

void SortedEntryScreen::PlayDeniedCue() { SoundLibrary::PlayDenied(); }

void SortedEntryScreen::DimBackground() {
  for (CanvasGroup& group : Alive(backgroundGroups)) group.SetAlpha(PanelLookupHelper::DimAlpha());
}
void SortedEntryScreen::RestoreBackground() {
  for (CanvasGroup& group : Alive(backgroundGroups)) group.SetAlpha(1);
}

}  // namespace halvorn

/*
 * Builds a page with tabs for statistics and for two scrolling lists of what has been met and
 * counted. Each Open reads the record of the RunInventory anew: Fill looks the keys up in the
 * ItemRoster and makes a row for each one found, and FillStatistics writes the numbers. From then
 * on tab and scroll hold the state of the page. Dragging the ListScrollBar goes through ScrollTo
 * to ScrollToRow, which keeps the range, and on to RefreshScroll, which places the content and the
 * handle.
 */
#include "halvorn/menus/pages/EntryListPanel.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/bodies/DormancySwitch.h"
#include "halvorn/effects/movers/CurveTween.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/level/ItemRoster.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(CountedEntryRow,
         FIELDS(iconImage, nameText, valueText, secondText, secondGroup, separator))
DESCRIBE(ListScrollBar, FIELDS(handle))
RECORD(EntryListPanel::List, parent, content, handle, indicator, totalText, emptyNote)
DESCRIBE(EntryListPanel,
         FIELDS(hideTween, tabTitleKeys, tabTitle, statTexts, rowPrefab, listA, listB, padHints,
                keyboardHints, scrollHint, pageSize, rowHeight),
         CALLS(NextTab, PreviousTab, ScrollUp, ScrollDown))

// ---- A row -------------------------------------------------------------------------------------

void CountedEntryRow::ShowDefinition(std::string name, Ref<Texture> icon) {
  nameText->text = std::move(name);
  if (icon) iconImage->texture = icon;
}

void CountedEntryRow::SetCounts(int count, int second) {
  value = count;
  valueText->text = Text(count);
  secondText->text = Text(second);
}

// SetCounts doesn't show the second group again, so a row that has been through here keeps it
// hidden.
void CountedEntryRow::SetSingleCount(int count) {
  SetCounts(count, 0);
  secondGroup->SetAlpha(0);
}

// ---- What can be met ---------------------------------------------------------------------------

namespace {

struct Definition {
  std::string name;
  Ref<Texture> icon;
};

// Compares keys and not localized names, so the language in use doesn't matter. Without a match it
// returns none; an item without an icon gives a null texture, and ShowDefinition then leaves the
// picture of the row as it was.
std::optional<Definition> FindThing(const ItemRoster& roster, const std::string& key) {
  const auto items = roster.AllItems();
  const auto found = std::ranges::find_if(
      items, [&](const Ref<WorldItem>& item) { return item && item->nameKey == key; });
  if (found == items.end()) return {};
  const Ref<Sprite> icon = (*found)->icon;
  return Definition{(*found)->GetLocalizedName(), icon ? icon->texture : nullptr};
}

/// Great ones go by what stands for them in a level. None for what is no longer in the game.
std::optional<Definition> FindMachine(const ItemRoster& roster, const std::string& key) {
  // The first match wins, in the order of these lists. The items are searched after all four have
  // failed.
  for (const auto* list :
       {&roster.actorListA, &roster.actorListB, &roster.actorListC, &roster.mountActorList})
    for (ModuleIdentity& machine : Alive(*list)) {
      if (!machine.actorBody || machine.actorBody->GetNameKey() != key) continue;
      const Ref<Sprite> icon = machine.actorBody->icon;
      return Definition{machine.GetDisplayName(), icon ? icon->texture : nullptr};
    }
  return FindThing(roster, key);
}

}  // namespace

void EntryListPanel::Fill(List& list, const std::vector<DiscoveryEntry>& entries, bool machines) {
  // The rows of the last opening have to go first, or each Build would add another set below them.
  for (CountedEntryRow& row : Alive(list.rows)) Destroy(row.gameObject);
  list.rows.clear();
  const auto roster = Resources::Load<GameObject>("levels/roster")->GetComponent<ItemRoster>();
  int total = 0;
  for (const DiscoveryEntry& entry : entries) {
    const auto definition =
        machines ? FindMachine(*roster, entry.name) : FindThing(*roster, entry.name);
    // A key that isn't found is left out of the total too, so the sum fits the rows on show.
    if (!definition) continue;
    const auto row = Instantiate(rowPrefab, list.parent);
    row->ShowDefinition(definition->name, definition->icon);
    if (entry.secondCount > 0)
      row->SetCounts(entry.count, entry.secondCount);
    else
      row->SetSingleCount(entry.count);
    // The second count isn't added: a row with 5 and 2 and a row with 3 make 8.
    total += entry.count;
    list.rows.push_back(row);
  }
  // Rows that Before holds to be equal keep the order of the record. The sorted vector alone
  // changes nothing on the page, so the sibling indices carry its order over to the objects.
  std::ranges::stable_sort(list.rows, CountedEntryRow::Before);
  for (int i = 0; i < static_cast<int>(list.rows.size()); ++i)
    list.rows[i]->transform->SetSiblingIndex(i);
  // Has to follow the sorting, which decides which row is the last.
  if (!list.rows.empty()) list.rows.back()->separator->SetActive(false);
  list.totalText->text = Text(total);
  if (list.emptyNote) list.emptyNote->SetActive(list.rows.empty());
}

void EntryListPanel::FillStatistics() {
  const CollectionRecord& record = RunInventory::Instance()->record;
  const ActivityCounters& done = record.activity;
  const auto& found = done.counters;
  // The order is that of statTexts: its first text gets runsPlayed, its eleventh deepestFloor. A
  // new number in between moves all that follow.
  const int numbers[] = {record.runTally.runsPlayed,
                         record.runTally.runsWon,
                         record.runsLost,
                         done.timerRestarts,
                         done.roomsEntered,
                         found[FindKind::Key],
                         done.devicesShown,
                         found[FindKind::Pickup],
                         found[FindKind::Weapon],
                         found[FindKind::Gadget] + found[FindKind::Trait],
                         record.deepestFloor};
  // The shorter side sets the end. With 8 texts the last three numbers are left out; with 12 the
  // last text stays as it was.
  for (std::size_t i = 0; i < std::min(statTexts.size(), std::size(numbers)); ++i)
    statTexts[i]->text = Text(numbers[i]);
}

void EntryListPanel::Build() {
  const CollectionRecord& record = RunInventory::Instance()->record;
  // A copy, because the discoveries are appended to it and the record itself must not grow.
  std::vector<DiscoveryEntry> machines = record.killTally;
  const auto& great = record.discoveries;  // and deeds, which have no row
  machines.insert(machines.end(), great.begin(), great.end());
  Fill(listA, machines, true);
  Fill(listB, record.brokenTally, false);
  FillStatistics();
}

// ---- The page ----------------------------------------------------------------------------------

void EntryListPanel::Open() {
  TabbedPage::Open();
  // Set directly and not through TurnTo, so that opening makes no option sound. Build comes before
  // RefreshTab, which needs the number of rows for the scroll bar.
  tab = 0;
  Build();
  RefreshTab();
  if (const auto hud = HudManager::Instance()) {
    hud->ShowSidePanel(0.15f);
    hud->ShowCoins(0.5f);
  }
}

void EntryListPanel::Leave() {
  TabbedPage::Leave();
  if (const auto hud = HudManager::Instance()) {
    hud->HideSidePanel(0.15f);
    hud->HideCoins(0.5f);
  }
}

void EntryListPanel::Hide() {
  TabbedPage::Hide();
  if (hideTween) hideTween->Play();
}

void EntryListPanel::ShowHints() const {
  const bool usesPad = InputManager::IsUsingJoystick();
  for (GameObject& hint : Alive(padHints)) hint.SetActive(usesPad);
  for (GameObject& hint : Alive(keyboardHints)) hint.SetActive(!usesPad);
}

void EntryListPanel::Update() {
  TabbedPage::Update();
  ShowHints();
  // Tabs and scrolling wait until the page is the current one and fully faded in; the hints above
  // are kept right even before that.
  if (!IsCurrent() || !group || group->Alpha() != 1) return;
  using enum InputActionId;
  if (InputManager::GetWayDown(NavigateLeft))
    PreviousTab();
  else if (InputManager::GetWayDown(NavigateRight))
    NextTab();
  const float wheel = Input::mouseScrollDelta();
  if (InputManager::GetStep(NavigateUp) || wheel > 0)
    ScrollUp();
  else if (InputManager::GetStep(NavigateDown) || wheel < 0)
    ScrollDown();
}

void EntryListPanel::TurnTo(int index) {
  const int count = static_cast<int>(panels.size());
  if (count == 0) return;
  // Adding count first lets a step back from the first tab wrap round: with 4 tabs, -1 becomes 3,
  // and 4 becomes 0.
  tab = (index + count) % count;
  SoundLibrary::PlayOptionCue();
  RefreshTab();
}

void EntryListPanel::RefreshTab() {
  ShowTab(tab);
  // A tab without a key of its own leaves the former title standing.
  if (tab < static_cast<int>(tabTitleKeys.size()))
    tabTitle->text = Localizer::Translate(tabTitleKeys[tab]);
  scroll = 0;
  RefreshScroll();
}

// The other tabs have no list. There ScrollToRow ends up at row 0, where RefreshTab has put scroll
// already, and nothing moves.
EntryListPanel::List* EntryListPanel::CurrentList() {
  return tab == 2 ? &listA : tab == 3 ? &listB : nullptr;
}

void EntryListPanel::ScrollToRow(int row) {
  const List* list = CurrentList();
  // The last row that may stand at the top: 30 rows with a page of 8 give 22. For 5 rows it is -3,
  // which the next line raises to 0, since std::clamp needs an upper bound that isn't below the
  // lower one.
  const int last = list ? static_cast<int>(list->rows.size()) - pageSize : 0;
  row = std::clamp(row, 0, std::max(last, 0));
  // The exchange stores the new row and hands back the old one, so the layout is redone just when
  // they differ.
  if (std::exchange(scroll, row) != row) RefreshScroll();
}

// The part is measured over all the rows: 0.5 of 30 leads to row 15. A part below 0 or near 1 is
// brought into range by ScrollToRow.
void EntryListPanel::ScrollTo(float part) {
  const List* list = CurrentList();
  if (list)
    ScrollToRow(static_cast<int>(std::lround(part * static_cast<float>(list->rows.size()))));
}

void EntryListPanel::RefreshScroll() {
  const List* list = CurrentList();
  const auto count = list ? static_cast<float>(list->rows.size()) : 0;
  const bool isLong = static_cast<float>(pageSize) < count;
  if (scrollHint) scrollHint->SetActive(isLong);
  if (!list) return;
  const Vector2 place = list->content->AnchoredPosition();
  // Moves by whole rows: row 3 at a height of 40 puts the content at 120. The y is replaced, not
  // added to, so calling this again does no harm.
  list->content->SetAnchoredPosition({place.x, static_cast<float>(scroll) * rowHeight});
  list->indicator->SetAlpha(isLong ? 1 : 0);
  if (!isLong) return;
  // Anchors count from the bottom, rows from the top. With 40 rows, a page of 10 and scroll at 20,
  // the handle reaches from 0.5 down to 0.25, a quarter of the bar.
  const float top = 1 - static_cast<float>(scroll) / count;
  list->handle->SetAnchorMax({list->handle->AnchorMax().x, top});
  list->handle->SetAnchorMin(
      {list->handle->AnchorMin().x, top - static_cast<float>(pageSize) / count});
}

// ---- Its bar -----------------------------------------------------------------------------------

/// From the top, 0 to 1.
static float PartAt(const ListScrollBar& bar, const PointerEventData& event) {
  const Rect rect = RectTransform::Of(bar)->GetRect();
  const Vector2 place = ScreenPointToLocalPoint(*bar.transform, event.position);
  // The local y grows upwards, hence the subtraction from 1. While dragging, the pointer may leave
  // the bar, and the result then lies outside 0 to 1.
  return 1 - (place.y - rect.y) / rect.height;
}

/// Beside the handle, that comes to him first.
void ListScrollBar::OnPointerDown(const PointerEventData& event) {
  if (event.button != 0) return;
  const float top = 1 - handle->AnchorMax().y, bottom = 1 - handle->AnchorMin().y;
  const float place = PartAt(*this, event);
  // The distance from the handle's top to the pointer, kept for the whole drag. With the handle
  // from 0.25 to 0.5, a press at 0.3 keeps 0.05 and nothing jumps; a press at 0.8 takes half its
  // length, 0.125, and OnDrag moves its top to 0.675, which centres it there unless the list ends
  // sooner.
  grip_ = place < top || place > bottom ? (bottom - top) / 2 : place - top;
  OnDrag(event);
}

void ListScrollBar::OnDrag(const PointerEventData& event) {
  if (const auto panel = GetComponentInParent<EntryListPanel>())
    panel->ScrollTo(PartAt(*this, event) - grip_);
}

}  // namespace halvorn

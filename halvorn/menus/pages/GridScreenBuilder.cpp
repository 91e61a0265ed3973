/*
 * Fills the overview's column with the texts, rows and pictures of the current level, lays them
 * out from top to bottom and links them for the direction keys. Build empties the three grids,
 * fills them, then places and links: these last two steps read the number of pictures and which
 * rows are active, so they must follow the filling. Later calls leave the layout alone:
 * HighlightEntry and RestoreAll change how pale the pictures are, and the row texts are looked up
 * by which row is meant. LateUpdate makes the first choice when the box has no target yet.
 */
#include "halvorn/menus/pages/GridScreenBuilder.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Language.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/menus/pages/DescriptionBox.h"
#include "halvorn/menus/pages/OverviewEntries.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PopupRequestQueue.h"
#include "halvorn/world/items/ItemDisplayStand.h"
#include "halvorn/world/items/UsablePickup.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

using OverviewGrid = GridScreenBuilder::Grid;
RECORD(OverviewGrid, block, countRow, iconPrefab)
DESCRIBE(GridScreenBuilder,
         FIELDS(descriptionBox, headerText, titleText, summaryRow, modifierRows, items, actors,
                stands, keyItemText, openCountRow, firstDoneRow, secondDoneRow, completionRow,
                column, plate, columns, iconStep, dimAlpha),
         MUST_HAVE(columns))

static std::string Translate(std::string_view term) {
  return Localizer::Translate(term, kHudTexts);
}

/// All that has to be beaten.
static std::vector<Ref<TargetTracker>> Machines() {
  const auto level = LevelManager::Instance();
  // A copy, so that appending the second kind leaves the level's own list as it is. The level
  // isn't checked for null: the callers run from Build, which has done so.
  std::vector<Ref<TargetTracker>> all = level->kindOneTrackers;
  all.insert(all.end(), level->kindZeroTrackers.begin(), level->kindZeroTrackers.end());
  return all;
}

void GridScreenBuilder::Build() {
  // It divides in AddIcon, PlaceBelow and LinkGrid, so zero must not get that far.
  columns = std::max(columns, 1);  // whoever wrote none was told
  const auto level = LevelManager::Instance();
  const bool hasChoice = level && level->levelChoice;
  // An empty target is also what lets LateUpdate begin at the summary row.
  descriptionBox->SetTarget({});
  descriptionBox->Hide();
  column->gameObject->SetActive(hasChoice);
  plate->SetActive(hasChoice);
  // What an earlier build made stays in the grids here, hidden with the column.
  if (!hasChoice) return;
  for (Grid* grid : {&items, &actors, &stands}) {
    for (GridIcon& icon : Alive(grid->icons)) Destroy(icon.gameObject);
    // AddIcon takes the place of a new picture from the size of this list, so it has to begin at
    // zero again.
    grid->icons.clear();
    grid->isDimmed = false;
  }
  BuildHead();
  BuildItems();
  BuildActors();
  BuildStands();
  BuildFoot();
  PlaceBlocks();
  LinkAll();
}

// ---- Its contents ------------------------------------------------------------------------------

void GridScreenBuilder::BuildHead() {
  const ContentRoller& choice = *LevelManager::Instance()->levelChoice;
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  const RunRecord* run = SaveManager::CurrentRun();
  // Without a difficulty its separator goes too, as in "Floor 3   ·   Seed 42". The seed of a
  // saved run goes before that of the choice.
  headerText->text =
      Text(Format(Localizer::Translate("Floor {0}"), choice.floor),
           difficulty ? "   ·   " + Localizer::Translate(difficulty->name) : "", "   ·   ",
           Format(Localizer::Translate("Seed {0}"), run ? run->seed : choice.seed));
  titleText->text = choice.content ? choice.content->Title() : "";
  summaryRow->SetLabel(Translate("Beat all machines"));
  summaryRow->SetValueText(Text(Machines().size()));
  // Rows without a modifier are switched off, and PlaceBlocks and LinkAll then pass over them.
  // Modifiers beyond the last row aren't shown.
  for (std::size_t i = 0; i < modifierRows.size(); ++i) {
    const bool isSet = i < choice.modifiers.size();
    modifierRows[i]->gameObject->SetActive(isSet);
    if (isSet) modifierRows[i]->SetModifier(choice.modifiers[i]);
  }
}

// The place follows from the index alone, row by row. With 6 columns and a step of 40, index 7
// falls into column 1 of row 1: x is 40 and y is 42 below the heading.
GridIcon& GridScreenBuilder::AddIcon(Grid& grid) const {
  const auto index = static_cast<int>(grid.icons.size());
  const auto icon = Instantiate(grid.iconPrefab, grid.block);
  const float heading = grid.countRow ? RectTransform::Of(*grid.countRow)->Height() : 0;
  RectTransform::Of(*icon)->SetAnchoredPosition(
      {iconStep * static_cast<float>(index % columns),
       -heading - 2 - iconStep * static_cast<float>(index / columns)});
  grid.icons.push_back(icon);
  return *icon;
}

static bool IsOfLowerKind(const Ref<WorldItem>& a, const Ref<WorldItem>& b) {
  return a->kind < b->kind;
}

/// What the level was built with, great machines first.
void GridScreenBuilder::BuildItems() {
  const auto level = LevelManager::Instance();
  std::vector<Ref<WorldItem>> all = level->itemPrefabs;
  all.insert(all.end(), level->fixedItems.begin(), level->fixedItems.end());
  // Null entries have to go before the sort, which reads the kind unchecked.
  std::erase_if(all, [](const auto& item) { return !item || !item->icon; });
  // Both steps are stable: the partition brings the great machines to the front and keeps the
  // order by kind on either side, and within a kind the level's own order remains.
  std::ranges::stable_sort(all, IsOfLowerKind);
  std::stable_partition(all.begin(), all.end(),
                        [](const auto& item) { return item->IsGreatMachine(); });
  for (const WorldItem& item : Alive(all)) AddIcon(items).SetItem(item);
  // Before the names, which pass over what is marked here.
  MarkTakenItems();
  NameItemsLeft();
  items.countRow->SetLabel(Translate("Finds"));
  // Counts the entries of worldItems, while the pictures come from itemPrefabs and fixedItems. The
  // two numbers can differ, as taken things keep their picture.
  items.countRow->SetValueText(Text(level->worldItems.size()));
}

/// One picture for each thing that is no more there.
void GridScreenBuilder::MarkTakenItems() {
  // Each thing in the world accounts for one picture with its key and is then struck from the
  // list. With three equal pictures and two such things left, the first two find a match and the
  // third is marked as taken.
  std::vector<std::string> present;
  for (const WorldItem& item : Alive(LevelManager::Instance()->worldItems))
    present.push_back(item.nameKey);
  for (GridIcon& icon : Alive(items.icons)) {
    const auto found = std::ranges::find(present, icon.item->nameKey);
    if (found == present.end())
      icon.MarkTaken();
    else
      present.erase(found);
  }
}

/// What the level is about comes first; equal things once, as on the board. As many as can be read
/// in one line: the others are named when he chooses their pictures.
void GridScreenBuilder::NameItemsLeft() {
  constexpr float kSmallest = 0.8f;  // of its letters
  // How wide the text may be at full size and still fit once it shrinks: a label 400 wide gives
  // room for 500.
  const float room = RectTransform::Of(*keyItemText)->Width() / kSmallest;
  std::string names, last;
  for (const GridIcon& icon : Alive(items.icons)) {
    const std::string name = icon.item->GetLocalizedName();
    // A taken one leaves `last` as it was, so equal things on both sides of it are still named
    // once.
    if (icon.IsTaken() || name == last) continue;
    last = name;
    const std::string before = names.empty() ? "" : names + ", ";
    // Tried with the ending that a cut would need. If the next name is too wide, what remains is
    // just the text that was tried one name earlier, so the ellipsis has its room. The label
    // serves for measuring here and gets its final text after the loop.
    keyItemText->text = before + name + ", …";
    if (keyItemText->PreferredSize().x > room) {
      names = before + "…";
      break;
    }
    names = before + name;
  }
  keyItemText->text = names;
}

void GridScreenBuilder::BuildActors() {
  std::vector<Ref<const StunnableBody>> bodies;
  const auto machines = Machines();
  for (const TargetTracker& tracker : Alive(machines))
    if (tracker.ownBody) bodies.push_back(tracker.ownBody);
  // Brings machines of the same name side by side.
  std::ranges::stable_sort(bodies, {}, [](const auto& body) { return body->nameKey; });
  for (const StunnableBody& body : Alive(bodies)) AddIcon(actors).SetActor(body);
  actors.countRow->SetLabel(Translate("Machines"));
  // May be lower than the number in the summary row, which also counts trackers without a body.
  actors.countRow->SetValueText(Text(bodies.size()));
}

void GridScreenBuilder::BuildStands() {
  for (const ItemDisplayStand& stand : Alive(LevelManager::Instance()->itemStands))
    if (!stand.used) AddIcon(stands).SetStand(stand);
  stands.countRow->SetLabel(Translate("Weapons and gadgets"));
  // Used stands got no picture, so this is the number of those still to be used.
  stands.countRow->SetValueText(Text(stands.icons.size()));
}

void GridScreenBuilder::BuildFoot() {
  const auto level = LevelManager::Instance();
  const auto& pickups = level->usablePickups;
  const auto left =
      std::ranges::count_if(pickups, [](const auto& pickup) { return pickup && !pickup->used; });
  // Switched off, it takes no room and no link, since Foot leaves it out.
  openCountRow->gameObject->SetActive(left > 0);
  openCountRow->SetLabel(Translate("Half suns that heal"));
  openCountRow->SetValueText(Text(left));
  const std::size_t movers = level->kindOneTrackers.size(), others = level->kindZeroTrackers.size();
  // With one kind alone, its number would only repeat the total.
  firstDoneRow->gameObject->SetActive(movers && others);
  secondDoneRow->gameObject->SetActive(movers && others);
  firstDoneRow->SetLabel(Translate("Those who move"));
  firstDoneRow->SetValueText(Text(movers));
  secondDoneRow->SetLabel(Translate("Those who stay"));
  secondDoneRow->SetValueText(Text(others));
  completionRow->SetLabel(Translate("Beaten so far"));
  const int beaten = level->machinesBeaten, all = beaten + level->MachinesLeft();
  // 3 beaten and 4 left give 100 * 3 / 7, which is rounded to 43. A level without machines shows 0
  // instead of dividing by zero.
  completionRow->SetValueText(Text(all ? std::lround(100.f * beaten / all) : 0, " %"));
}

// ---- Where it stands ---------------------------------------------------------------------------

static void SetAnchoredY(const RectTransform& of, RectTransform& place, float y) {
  place.SetAnchoredPosition({of.AnchoredPosition().x, y});
}

/// Where the block after a grid begins.
float GridScreenBuilder::PlaceBelow(const Grid& grid, float top) const {
  // Places go down from zero, so `top` shrinks. With 7 pictures in 6 columns and a step of 40
  // there are 2 rows, and a grid at -100 ends at -100 - 46 - 80 = -226. An empty grid still takes
  // one row.
  constexpr float kHeading = 46;  // and the gap below the pictures
  SetAnchoredY(*grid.block, *grid.block, top);
  const int count = static_cast<int>(grid.icons.size());
  const int rows = std::max((count + columns - 1) / columns, 1);
  return top - kHeading - iconStep * static_cast<float>(rows);
}

std::vector<Ref<InfoRow>> GridScreenBuilder::Foot() const {
  // From top to bottom, which LinkAll relies on. BuildFoot doesn't switch off completionRow, so
  // the result has at least that one; LinkAll takes the first without asking.
  std::vector<Ref<InfoRow>> rows = {openCountRow, firstDoneRow, secondDoneRow, completionRow};
  std::erase_if(rows, [](const auto& row) { return !row->gameObject->activeSelf(); });
  return rows;
}

void GridScreenBuilder::PlaceBlocks() {
  constexpr float kGap = 6;
  const auto summary = RectTransform::Of(*summaryRow);
  // `top` is where the next block begins; each one placed moves it down by its height and a gap.
  float top = summary->AnchoredPosition().y - summary->Height() - kGap * 2;
  for (const ModifierRow& row : Alive(modifierRows)) {
    if (!row.gameObject->activeSelf()) continue;
    const auto place = RectTransform::Of(row);
    SetAnchoredY(*place, *place, top);
    top -= place->Height() + kGap;
  }
  top -= kGap * 2;
  // The items keep their heading and one empty row even when there are none. The other two grids
  // take no room when empty, and are hidden below.
  for (const Grid* grid : {&items, &actors, &stands})
    if (grid == &items || !grid->icons.empty()) top = PlaceBelow(*grid, top);
  for (const Grid* grid : {&actors, &stands})
    grid->block->gameObject->SetActive(!grid->icons.empty());
  const auto foot = Foot();
  for (InfoRow& row : Alive(foot)) {
    const auto place = RectTransform::Of(row);
    SetAnchoredY(*place, *place, top);
    top -= place->Height() + kGap;
  }

  // A level with many machines still fits into the plate, which is round: the column leaves it
  // where it goes further below its middle than above.
  if (columnScale_ == 0) columnScale_ = column->LocalScale().x;
  const auto& page = dynamic_cast<const RectTransform&>(*column->Parent());
  constexpr float kRim = 44;
  const float above = column->LocalPosition().y;
  // As much below the middle as above it, but not past the rim. With 300 above and 496 down to the
  // rim the room is 600; contents 750 high are then scaled to 0.8. The authored scale is the upper
  // limit.
  const float room = above + Mathf::Min(above, -page.GetRect().y - kRim);
  const float scale = Mathf::Min(columnScale_, room / -top);
  column->SetLocalScale({scale, scale, 1});
}

// ---- From one to the next ----------------------------------------------------------------------

static Ref<NavigableEntry> FirstOf(std::initializer_list<const OverviewGrid*> grids,
                                   Ref<NavigableEntry> otherwise) {
  // The order of the grids is the order of preference; the fallback counts if all are empty.
  for (const OverviewGrid* grid : grids)
    if (!grid->icons.empty()) return grid->icons.front();
  return otherwise;
}

/// One column, which begins anew at its end.
void GridScreenBuilder::LinkAll() {
  Ref<NavigableEntry> last = summaryRow;
  const auto follow = [&last](NavigableEntry& entry) {
    entry.up = last;
    last->down = &entry;
    last = &entry;
  };
  for (ModifierRow& row : Alive(modifierRows))
    if (row.gameObject->activeSelf()) follow(row);
  const auto rows = Foot();
  const Ref<InfoRow> foot = rows.front();

  // `last` is now the lowest row above the pictures. Empty grids are passed over both ways:
  // without actors, down from the items leads to the stands and up from the stands to the items.
  // Without pictures at all, this row and the foot lead to each other.
  last->down = FirstOf({&items, &actors, &stands}, foot);
  foot->up = FirstOf({&stands, &actors, &items}, last);
  LinkGrid(items, last, FirstOf({&actors, &stands}, foot));
  LinkGrid(actors, FirstOf({&items}, last), FirstOf({&stands}, foot));
  LinkGrid(stands, FirstOf({&actors, &items}, last), foot);
  // The first row of the foot got its link upwards above, so the chain goes on from it. Following
  // it again would make it its own neighbour.
  last = foot;
  for (InfoRow& row : Alive(rows))
    if (&row != foot.Get()) follow(row);
  // Closes the ring, which needs completionRow to be the last of the foot.
  completionRow->down = summaryRow;
  summaryRow->up = completionRow;
}

void GridScreenBuilder::LinkGrid(const Grid& grid, Ref<NavigableEntry> above,
                                 Ref<NavigableEntry> below) const {
  const int count = static_cast<int>(grid.icons.size());
  // With 8 pictures in 6 columns the last row is 1. Down from picture 0 leads to 6, from 4 to 7,
  // as 10 is past the end, and from 6 or 7 to `below`. Left and right run on across the row ends,
  // so 5 leads to 6, and stop at the first and last picture.
  const int lastRow = (count - 1) / columns;
  for (int i = 0; i < count; ++i) {
    GridIcon& icon = *grid.icons[i];
    icon.previous = i > 0 ? grid.icons[i - 1] : nullptr;
    icon.next = i + 1 < count ? grid.icons[i + 1] : nullptr;
    icon.up = i >= columns ? grid.icons[i - columns] : above;
    // Above a gap in the last row lies its last one.
    icon.down = i / columns == lastRow ? below : grid.icons[std::min(i + columns, count - 1)];
  }
}

/// After the box, which leads on from here.
void GridScreenBuilder::LateUpdate() {
  const auto hud = HudManager::Instance();
  // Once the box has a target, this does nothing. The first press in whichever direction only
  // chooses the summary row.
  if (!hud || !hud->pausePage.IsCurrent() || descriptionBox->target) return;
  if (!column->gameObject->activeSelf()) return;  // there is nothing but the map
  using enum InputActionId;
  for (const InputActionId way : {ListDown, ListLeft, ListRight, ListUp}) {
    if (!InputManager::GetWayDown(way)) continue;
    descriptionBox->SetTarget(summaryRow);
    return SoundLibrary::PlayMenuStep();
  }
}

// ---- What is told of the lines -----------------------------------------------------------------

std::string GridScreenBuilder::GetRowTitle(const InfoRow& row) const {
  if (const auto* modifier = dynamic_cast<const ModifierRow*>(&row)) return modifier->title;
  return row.label->text;
}

static std::string DescribeWish(const ModifierRow& wish) {
  // Being lost goes before being met.
  if (wish.isLost) return Translate("Too late for this one.");
  if (PopupRequestQueue::Exists())
    return Translate(wish.isMet ? "Done. Only a run pays for it." : "Only a run pays for it.");
  return Format(
      Translate(wish.isMet ? "Done. It pays {0} coins." : "Pays {0} coins if you manage it."),
      wish.reward);
}

std::string GridScreenBuilder::GetRowDescription(const InfoRow& row) const {
  if (const auto* wish = dynamic_cast<const ModifierRow*>(&row)) return DescribeWish(*wish);
  if (&row == summaryRow.Get())
    return Translate(PopupRequestQueue::Exists()
                         ? "Then you have won. All else is a wish."
                         : "Then the lift comes for you. All else is a wish, and pays.");
  if (&row == openCountRow.Get()) return Translate("Each gives you some of your health back.");
  // Catches the rows not named before, so a new row needs its own case above this line.
  if (&row != completionRow.Get()) return Translate("They are still to be beaten.");
  return Translate("Of all the machines that were here.");
}

// ---- One among many ----------------------------------------------------------------------------

void GridScreenBuilder::HighlightEntry(GridIcon& icon) {
  for (Grid* grid : {&items, &actors, &stands}) {
    // An icon that is in none of the grids restores them all. Otherwise just the grid that holds
    // it is pale.
    if (std::ranges::find(grid->icons, Ref(&icon)) == grid->icons.end()) {
      Restore(*grid);
      continue;
    }
    grid->isDimmed = true;
    for (GridIcon& other : Alive(grid->icons)) other.SetAlpha(&other == &icon ? 1 : dimAlpha);
  }
}

void GridScreenBuilder::Restore(Grid& grid) const {
  // Asks and clears the flag in one go, so a grid that isn't dimmed is left alone and this may be
  // called at any time.
  if (!std::exchange(grid.isDimmed, false)) return;
  for (GridIcon& icon : Alive(grid.icons)) icon.SetAlpha(1);
}

void GridScreenBuilder::RestoreAll() {
  for (Grid* grid : {&items, &actors, &stands}) Restore(*grid);
}

}  // namespace halvorn

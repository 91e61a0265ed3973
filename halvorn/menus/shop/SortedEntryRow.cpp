/*
 * Fills the rows and groups of the list. A row draws its item by what ItemPoolManager, the current
 * run and the screen say of it, and hands picking, selecting and submitting on to the screen. A
 * group holds items with their rows; once its items have changed, RefreshCount() brings number and
 * icon up to date, and Before() puts groups in order.
 */
#include "halvorn/menus/shop/SortedEntryRow.h"

#include "engine/base/Language.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/panels/IconTextGroup.h"
#include "halvorn/menus/pages/ChosenLook.h"
#include "halvorn/menus/shop/SortedEntryScreen.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/items/Loadout.h"
#include "halvorn/run/choice/ItemPoolManager.h"

namespace halvorn {

DESCRIBE(SortedEntryRow, FIELDS(iconGroup, availableSprite, nameText, valueText, coin, offer),
         CALLS(Pick))
DESCRIBE(SortedEntryGroup, FIELDS(group, icon, countText), CALLS(Click))

// ---- A thing -----------------------------------------------------------------------------------

void SortedEntryRow::Awake() {
  PanelLookupHelper::Awake();
  screen = GetComponentInParent<SortedEntryScreen>();
}

void SortedEntryRow::Refresh() {
  // Outside the catalogue nothing counts as locked, and so nothing as unknown: names are shown
  // there as they are.
  const bool isLocked = screen->catalogueMode && ItemPoolManager::IsLocked(item);
  const bool isUnknown = isLocked && !ItemPoolManager::IsKnown(item);
  const auto player = PlayerCharacter::Instance();
  iconGroup->SetIcon(item, isLocked ? availableSprite : nullptr);
  if (isLocked)
    iconGroup->UseAccentShadow();
  else if (screen->IsInTargetSlot(item) ||
           (!screen->catalogueMode && player->SequenceContains(item)))
    iconGroup->UseLowShadow();
  else
    iconGroup->UseUsualShadow();

  nameText->text = isUnknown ? "?" : item->DisplayName();
  const RunRecord* run = SaveManager::CurrentRun();
  const bool isTaken = run && run->HasEntryFor(item);
  // In the catalogue, what is in the run says where it is. Of the rest, a known thing shows its
  // price, even if locked, and an unknown one shows "?" and no value.
  const bool hasPrice = screen->catalogueMode && !isUnknown && !isTaken;
  coin->SetActive(hasPrice);
  offer->SetActive(isLocked && ItemPoolManager::IsForSale(item));
  if (hasPrice)
    valueText->text = Text(ItemPoolManager::PriceOf(item));
  else if (!screen->catalogueMode)
    valueText->text = screen->PlaceOf(item);
  else if (isTaken)
    valueText->text = Localizer::Translate(Loadout::WillHold(item) ? "With you" : "Put away");
  else
    valueText->text = "";
}

void SortedEntryRow::Pick() { screen->SelectItem(item); }

void SortedEntryRow::Select() {
  // The base comes first: by way of the host it deselects the panel before, so that is done when
  // the screen hears of the row.
  PanelLookupHelper::Select();
  screen->SelectRow(this);
}

void SortedEntryRow::OnSubmit(const PointerEventData&) { screen->Confirm(); }

// ---- A kind ------------------------------------------------------------------------------------

void SortedEntryGroup::SetCategory(std::string kind) {
  key = std::move(kind);
  // Null if what is found isn't a sprite; RefreshCount() then takes the icon of the first item.
  icon->sprite = dynamic_cast<Sprite*>(GameSettings::Instance()->FindEntryValue(key).Get());
}

void SortedEntryGroup::RefreshCount() {
  count = static_cast<int>(items.size());
  if (countText) countText->text = Text(count);
  if (!icon->sprite && count > 0) icon->sprite = dynamic_cast<Sprite*>(items[0]->Icon().Get());
  icon->lineWidth = IsSpecial() ? IconTextGroup::kRing : 0;
}

void SortedEntryGroup::ShowFull() {
  group->SetAlpha(1);
  if (const auto look = GetComponent<ChosenLook>()) look->Show(true);
}

void SortedEntryGroup::ShowDim() {
  group->SetAlpha(PanelLookupHelper::DimAlpha());
  if (const auto look = GetComponent<ChosenLook>()) look->Show(false);
}

bool SortedEntryGroup::IsSpecial() const { return !items.empty() && items.front()->HasKind(); }

// Without a sprite the next RefreshCount() can take the icon of a new first item. key and count
// keep their old values until they are set anew.
void SortedEntryGroup::Clear() {
  items.clear();
  rows.clear();
  icon->sprite = {};
  catalogue = false;
}

void SortedEntryGroup::Click() { GetComponentInParent<SortedEntryScreen>()->SelectGroup(this); }

// A special group comes after the others, which go by key. Of two special ones neither is before
// the other, as a sort needs it.
bool SortedEntryGroup::Before(const SortedEntryGroup& a, const SortedEntryGroup& b) {
  if (a.IsSpecial() || b.IsSpecial()) return b.IsSpecial() && !a.IsSpecial();
  return CompareWords(a.key, b.key) < 0;
}

}  // namespace halvorn

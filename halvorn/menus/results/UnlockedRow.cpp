/*
 * Fills a row with pictures and names of newly unlocked things, and a line on what the player's
 * coins would buy. Show collects the news and keeps it; Write builds the row from that, and runs
 * again when the language changes. In Write the entries come first, then their names, then the
 * layout that depends on them, and the offer last.
 */
#include "halvorn/menus/results/UnlockedRow.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Language.h"
#include "engine/base/Text.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "engine/ui/Layout.h"
#include "halvorn/hud/panels/IconTextGroup.h"
#include "halvorn/menus/kit/CollectionViewer.h"
#include "halvorn/menus/pages/ItemInfoPanel.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/util/objects/HierarchyUtility.h"

namespace halvorn {

DESCRIBE(UnlockedRow,
         FIELDS(entryPrefab, entryParent, header, whereFound, offerText, besideNews, namesTogether))

Ref<IconTextGroup> UnlockedRow::AddEntry() { return Instantiate(entryPrefab, entryParent); }

void UnlockedRow::Start() {
  Localizer::LanguageChanged.AddListener(Bind<&UnlockedRow::Write>(this));
}

void UnlockedRow::Show(const std::string& machine) {
  const auto inventory = RunInventory::Instance();
  // Kept here after it is taken, because Write needs the same list again for another language.
  news_ = inventory ? inventory->TakeNews() : std::vector<std::string>();
  machine_ = machine;
  Write();
}

static std::string_view DescribeKind(const ContentDefinition& item) {
  const std::string_view kind = ItemInfoPanel::KindOfItem(item);
  return kind == "Weapon" ? "a weapon" : kind == "Gadget" ? "a gadget" : "something to carry";
}

void UnlockedRow::Write() {
  HierarchyUtility::DestroyChildren(*entryParent);
  std::vector<NamedThing> things;
  const auto pools = ItemPoolManager::Instance();
  // An empty key never counts as new: machine_ may be empty too, and the two would match.
  const auto isNew = [&](const std::string& discovery) {
    return !discovery.empty() &&
           (discovery == machine_ || std::ranges::count(news_, discovery) > 0);
  };
  for (const Ref<ContentDefinition>& item :
       pools ? pools->pool : std::vector<Ref<ContentDefinition>>())
    if (isNew(item->requiredDiscovery)) {
      const auto entry = AddEntry();
      entry->SetIcon(item);
      things.push_back({entry->label, Localizer::Translate(DescribeKind(*item))});
    }
  // Decided before the kits are added, so that kits alone don't show it; the header below counts
  // both.
  if (whereFound) whereFound->SetActive(!things.empty());
  for (const Ref<ContentCatalog>& kit : ContentCatalog::GetAll()) {
    if (!isNew(kit->unlockKey)) continue;
    const auto entry = AddEntry();
    entry->icon->sprite = kit->icon;
    entry->label->text = kit->DisplayName();
    things.push_back({entry->label, Localizer::Translate("a kit")});
  }
  if (header) header->SetActive(!things.empty());
  if (namesTogether && things.size() > 1)
    WriteTogether(things);
  else
    for (const auto& [label, kind] : things) label->text += Text("<size=65%>, ", kind, "</size>");
  // Comes after the names, since their length decides how much room the list wants.
  FitEntries();
  PlaceBeside(!things.empty());
  if (offerText) offerText->text = pools ? DescribeOffer() : "";
}

/// Many at once are smaller, so that they stay on their page.
void UnlockedRow::FitEntries() {
  const auto list = entryParent->GetComponent<LayoutGroup>();
  if (!list) return;
  const auto place = RectTransform::Of(*list);
  // The entries were made just now; without this the list could still be measured as it was
  // before.
  LayoutRebuilder::ForceRebuildLayoutImmediate(*place);
  const Vector2 room = place->Size();
  // Room of 300 by 200 for a list of 400 by 250 gives 0.75 and 0.8, so 0.75 is taken; the 1 keeps
  // short lists from growing.
  const float scale = std::min({1.f, room.x / list->PreferredSize(Axis::Horizontal),
                                room.y / list->PreferredSize(Axis::Vertical)});
  place->SetLocalScale(Vector3::One * scale);
}

void UnlockedRow::PlaceBeside(bool hasNews) {
  for (Label& line : Alive(besideNews)) {
    const auto place = RectTransform::Of(line);
    // Kept from the first call, before the width is overwritten below; the lines share the first
    // one's.
    if (narrow_ == 0) narrow_ = place->SizeDelta().x;
    const float margin = std::abs(place->AnchoredPosition().x);
    // In a row 800 wide, a line at x = -40 gets 800 - 80 = 720.
    const float whole = RectTransform::Of(*this)->Size().x - 2 * margin;
    place->SetSizeDelta({hasNews ? narrow_ : whole, place->SizeDelta().y});
    line.alignment = hasNews ? TextAnchor::MiddleRight : TextAnchor::MiddleCenter;
  }
}

/// Each on a line of its own, all as high together as a picture.
void UnlockedRow::WriteTogether(const std::vector<NamedThing>& things) {
  // Two things get name and kind, three their names only. With four or more the labels stay hidden
  // and the pictures stand alone.
  constexpr std::size_t kMostExplained = 2, kMostNamed = 3;  // there is room for no more
  std::string lines;
  for (const auto& [label, kind] : things) {
    lines += Text(lines.empty() ? "" : "\n", label->text);
    if (things.size() <= kMostExplained) lines += Text(", ", kind);
    label->gameObject->SetActive(false);
  }
  if (things.size() > kMostNamed) return;
  const Ref<Label>& last = things.back().label;
  last->gameObject->SetActive(true);
  last->text = Text("<size=24>", lines, "</size>");
}

bool UnlockedRow::IsEmpty() const {
  return entryParent->ChildCount() == 0 && (!offerText || offerText->text.empty());
}

// Needs the ItemPoolManager, which Write checks for. The cheaper of item and kit is named, the
// item if both cost the same; a companion comes up only if there is neither. For an item at 30, a
// player with 29 coins reads of one more coin, with 25 of 5 more, and with 35 of 30 out of his 35.
std::string UnlockedRow::DescribeOffer() {
  const auto pools = ItemPoolManager::Instance();
  const auto thing = pools->FindCheapestOffer();
  const int coins = SaveManager::Instance()->profile.currency;
  auto kit = CollectionViewer::FindOffer();
  // He can save for it, but as long as his run goes on he stays who he is.
  if (kit && kit->valueA <= coins && !SaveManager::Run().runOver) kit = {};
  if (!thing && !kit) {
    const auto companion = pools->FindCompanion();
    if (!companion) return {};
    return Format(Localizer::Translate("For {0} coins you can take along: {1}"),
                  ItemPoolManager::PriceOf(companion), companion->DisplayName());
  }
  const bool isKit = kit && (!thing || kit->valueA < thing->unlockPrice);
  // If it is no kit, there is an item: the case of neither has returned above.
  const int price = isKit ? kit->valueA : thing->unlockPrice;
  const std::string name = isKit ? kit->DisplayName() : thing->DisplayName();
  if (price == coins + 1) return Format(Localizer::Translate("One more coin buys: {0}"), name);
  if (price > coins)
    return Format(Localizer::Translate("{0} more coins buy: {1}"), price - coins, name);
  // The counter has none: they wait where he takes his seat.
  const auto offer = isKit ? "Among the kits: {0}, for {1} of your {2} coins"
                           : "In the shop: {0}, for {1} of your {2} coins";
  return Format(Localizer::Translate(offer), name, price, coins);
}

}  // namespace halvorn

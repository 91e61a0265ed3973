/*
 * Decides what an automatic player buys, carries and plays as, and turns that into key presses on
 * the open page. UsePage is meant to be called again and again: each call looks at the page afresh
 * and gives the next key, so a choice takes many calls. What has to last between calls, such as
 * the kit he wants or his coins at the last look, is kept in members and reset when a page opens.
 * LeaveLevel has to be called between levels, or he won't shop or swap again.
 */
#include "tests/playtest/Shopper.h"

#include <algorithm>
#include <iterator>
#include <tuple>
#include <utility>
#include <vector>

#include "engine/base/Time.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/menus/kit/CollectionViewer.h"
#include "halvorn/menus/kit/ScrollMenuScreen.h"
#include "halvorn/menus/pages/ItemInfoPanel.h"
#include "halvorn/menus/shop/RewardPresentation.h"
#include "halvorn/menus/shop/SortedEntryScreen.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/StatModifierDefinition.h"

namespace halvorn {

constexpr float kLongestLook = 20;  // seconds on one page

static int Coins() { return SaveManager::Instance()->profile.currency; }

/// Whether he could use it at once.
static bool HasPlaceFor(const ContentDefinition& item) {
  // A weapon needs an empty slot. A gadget with statFlag needs none, any other needs the container
  // free, and for further kinds the answer is no.
  const auto player = PlayerCharacter::Instance();
  const auto isFree = [](const auto& hand) { return hand && hand->IsHoldingNothing(); };
  if (dynamic_cast<const WeaponItem*>(&item))
    return std::ranges::any_of(player->equipSlots, isFree);
  const auto gadget = dynamic_cast<const StatModifierDefinition*>(&item);
  return gadget && (gadget->statFlag || isFree(player->slotContainer));
}

/// The cheapest new thing. When all is his, what he can take along: first all that works by itself,
/// then what has served him best; but only at the start of a run, since it ends with that. What the
/// next kit takes he leaves alone, or half of his coins while it is too dear; unless the thing is
/// cheaper.
Ref<ContentDefinition> Shopper::FindWish() const {
  const auto pools = ItemPoolManager::Instance();
  const auto thing = pools->FindCheapestOffer();
  const auto kit = CollectionViewer::FindOffer();
  // With a kit at 300 and a thing at 400 he saves: 1000 coins leave 700 to spend, so he buys the
  // thing, while 200 coins leave only 100 and he waits. With the kit at 500 the thing is cheaper,
  // and all coins count.
  const bool saves = kit && (!thing || kit->valueA < thing->unlockPrice);
  const int most = !saves ? Coins() : kit->valueA <= Coins() ? Coins() - kit->valueA : Coins() / 2;
  if (thing) return thing->unlockPrice <= most ? thing : nullptr;
  if (SaveManager::Run().floor > 1) return nullptr;
  std::vector<Ref<ContentDefinition>> things;
  std::ranges::copy_if(pools->pool, std::back_inserter(things), [&](const auto& item) {
    return !ItemPoolManager::IsLocked(item) && !SaveManager::Run().HasEntryFor(item) &&
           ItemPoolManager::PriceOf(item) <= most && HasPlaceFor(*item);
  });
  const auto best = std::ranges::max_element(things, {}, [this](const auto& item) {
    const auto weapon = dynamic_cast<const WeaponItem*>(item.Get());
    const auto gadget = dynamic_cast<const StatModifierDefinition*>(item.Get());
    // Compared from left to right: statFlag beats any practice, practice beats price, and price
    // only settles ties. Gadgets without the flag count as 0 in practice.
    return std::tuple(gadget && gadget->statFlag, weapon ? practice.Worth(*weapon) : 0,
                      item->unlockPrice);
  });
  return best == things.end() ? nullptr : *best;
}

void Shopper::LeaveLevel() {
  hasShopped_ = hasSwapped_ = false;
  // Without a run there is no floor to note, and the last one noted for this kit stays.
  if (SaveManager::CurrentRun())
    reached_[SaveManager::Instance()->profile.lastCharacter] = SaveManager::Run().floor;
}

bool Shopper::WantsToBuy() const { return !hasShopped_ && FindWish(); }

bool Shopper::WantsToSwap() {
  constexpr float kOften = 0.15f;
  // The first call in a level uses up the chance, whatever the answer. A regret makes that answer
  // yes without a draw; otherwise it is yes in 15 of 100 cases.
  return !std::exchange(hasSwapped_, true) &&
         (std::exchange(regrets_, false) || dice_.value() < kOften);
}

bool Shopper::UsePage(Hands& hands) {
  const auto page = MenuPage::CurrentPage();
  const bool isMine = page && (page.Get() == CollectionViewer::Instance().Get() ||
                               page.Get() == RewardPresentation::Instance().Get() ||
                               page.Get() == ScrollMenuScreen::Instance().Get() ||
                               dynamic_cast<const ItemInfoPanel*>(page.Get()));
  // Any page that isn't his clears page_, so the same page counts as new when it opens again and
  // gets a fresh clock.
  if (std::exchange(page_, isMine ? Ref<Object>(page) : nullptr) != page && isMine) {
    pageStart_ = Time::unscaledTime;
    wishedKit_ = -1;
    coins_ = Coins();
  }
  if (!isMine) return false;
  hands.Walk({});
  // A way out if his keys lead nowhere: after 20 seconds he only tries to leave. Unscaled time
  // keeps this independent of the game's time scale.
  if (Time::unscaledTime - pageStart_ > kLongestLook)
    hands.Tap(KeyCode::Escape);
  else if (page.Get() == CollectionViewer::Instance().Get())
    ChooseKit(hands);
  else if (page.Get() == RewardPresentation::Instance().Get())
    Buy(hands);
  else if (page.Get() == ScrollMenuScreen::Instance().Get())
    Swap(hands);
  else
    Take(hands);
  return true;
}

/// Into an empty hand, or in the place of what has served him worse.
void Shopper::Take(Hands& hands) {
  // In the order of the slots: the key at index i puts the weapon into slot i.
  constexpr KeyCode kButtons[] = {KeyCode::Return, KeyCode::Mouse1, KeyCode::Q, KeyCode::E};
  const Ref<ContentDefinition> item = *ItemInfoPanel::Current;
  const auto weapon = dynamic_cast<const WeaponItem*>(item.Get());
  const auto gadget = dynamic_cast<const StatModifierDefinition*>(item.Get());
  if (HasPlaceFor(*item)) return hands.Tap(KeyCode::Return);
  if (gadget) return hands.Tap(KeyCode::R);
  KeyCode choice = KeyCode::Escape;
  // The new weapon sets the mark, and each worse one lowers it. If it is worth 5 and the slots
  // hold 7, 4, 2 and 6, the third slot is chosen, with Q. If nothing held is worth less, Escape
  // leaves it.
  float least = practice.Worth(*weapon);
  for (int i = 0; i < 4; ++i) {
    const auto held = PlayerCharacter::Instance()->GetEquipSlot(i)->HeldWeapon();
    const float worth = held ? practice.Worth(*held) : 0;
    if (worth >= least) continue;
    least = worth;
    choice = kButtons[i];
  }
  const auto page = HudManager::Instance()->itemInfoPanel;
  // Return acts on the selected button, so while that is keepButton he moves away first and
  // presses Return in a later call.
  const bool isAtFirst = page->selected != page->keepButton;
  hands.Tap(choice == KeyCode::Return && !isAtFirst ? KeyCode::DownArrow : choice);
}

/// One that is new and that he can pay, or one that is his: mostly who got furthest of late.
void Shopper::ChooseKit(Hands& hands) {
  constexpr float kFaithful = 0.7f;
  const CollectionViewer& viewer = *CollectionViewer::Instance();
  const auto& kits = viewer.Kits();
  const auto offer = CollectionViewer::FindOffer();
  // Decided once for each visit, as wishedKit_ is -1 only after the page has opened. An offer he
  // can pay comes before all that he owns.
  if (wishedKit_ < 0 && offer && offer->valueA <= Coins())
    wishedKit_ = static_cast<int>(std::ranges::find(kits, offer) - kits.begin());
  const auto best =
      std::ranges::max_element(reached_, {}, [](const auto& it) { return it.second; });
  const auto isFavourite = [&](const auto& kit) {
    return best != reached_.end() && kit->Name() == best->first;
  };
  // The draw comes last, so it is only made while he is undecided and has a favourite in the list.
  if (const auto kit = std::ranges::find_if(kits, isFavourite);
      wishedKit_ < 0 && kit != kits.end() && dice_.value() < kFaithful)
    wishedKit_ = static_cast<int>(kit - kits.begin());
  // Relies on at least one kit being his, since only such a draw ends the loop.
  while (wishedKit_ < 0) {
    const int drawn = dice_.Range(0, static_cast<int>(kits.size()));
    if (kits[drawn]->IsOwned()) wishedKit_ = drawn;
  }
  if (viewer.Index() != wishedKit_)
    return hands.Tap(viewer.Index() < wishedKit_ ? KeyCode::RightArrow : KeyCode::LeftArrow);
  if (kits[wishedKit_]->IsOwned()) {
    // A new kit is bought by holding Return. Once it is his, the key has to go up before a short
    // tap can choose it.
    hands.Hold(KeyCode::Return, false);
    return hands.Tap(KeyCode::Return, 1);
  }
  hands.Hold(KeyCode::Return);
}

void Shopper::Buy(Hands& hands) {
  hasShopped_ = true;
  const auto wish = FindWish();
  const SortedEntryScreen& list = *RewardPresentation::Instance()->entryScreen;
  // Coins that changed since the last call mean that a purchase went through; this is the only
  // sign he goes by.
  if (std::exchange(coins_, Coins()) != Coins()) ++bought;
  if (!wish) {
    hands.Hold(KeyCode::Return, false);
    return hands.Tap(KeyCode::Escape);
  }
  if (list.CurrentItem() == wish) {
    // The arrows go up first, or the list would move on from the item while Return is held.
    for (const KeyCode step : {KeyCode::DownArrow, KeyCode::RightArrow}) hands.Hold(step, false);
    constexpr float kLook = 0.5f;  // seconds; a page that just opens misses the key
    return hands.Hold(KeyCode::Return, Time::unscaledTime - pageStart_ > kLook);
  }
  // Return must not stay down while he moves, or it would act on whatever he passes.
  hands.Hold(KeyCode::Return, false);
  hands.Tap(list.CurrentGroup()->key == wish->kind ? KeyCode::DownArrow : KeyCode::RightArrow,
            0.3f);
}

/// Puts anything into any hand, but empties none.
void Shopper::Swap(Hands& hands) {
  constexpr float kTime = 4;  // seconds
  const auto page = ScrollMenuScreen::Instance();
  const bool isInList = page->IsListOpen();
  const auto choice = isInList ? page->entryScreen->CurrentItem() : nullptr;
  const bool isEmpty = choice && choice->kind == "Empty";  // there may be nothing else
  // After 4 seconds he leaves, but not with a real item before him in the open list: there he goes
  // on until he has taken it or moved off.
  if (Time::unscaledTime - pageStart_ > kTime && (!isInList || isEmpty))
    return hands.Tap(KeyCode::Escape, 0.3f);
  if (isEmpty) return hands.Tap(KeyCode::RightArrow, 0.3f);
  const float wish = dice_.value();
  // Return counts as a swap only in the open list. Of all draws, 40 in 100 press Return, 40 go
  // down and 20 go right.
  if (wish < 0.4f && isInList) ++swapped;
  hands.Tap(wish < 0.4f   ? KeyCode::Return
            : wish < 0.8f ? KeyCode::DownArrow
                          : KeyCode::RightArrow,
            0.3f);
}

}  // namespace halvorn

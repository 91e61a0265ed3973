#include "tests/playtest/Shopper.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "halvorn/menus/kit/CollectionViewer.h"
#include "halvorn/menus/kit/ScrollMenuScreen.h"
#include "halvorn/menus/shop/RewardPresentation.h"
#include "halvorn/menus/shop/SortedEntryScreen.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/choice/ItemPoolManager.h"

namespace halvorn {

constexpr float kLongestLook = 20;  // seconds on one page

static int Coins() { return SaveManager::Instance()->profile.currency; }

/// The cheapest new thing, unless he saves for a kit that costs less. When all is his, the dearest
/// that he can take along.
static Ref<ContentDefinition> FindWish() {
  const auto pools = ItemPoolManager::Instance();
  const auto thing = pools->FindCheapestOffer();
  const auto kit = CollectionViewer::FindOffer();
  if (kit && (!thing || kit->valueA < thing->unlockPrice)) return {};
  if (thing) return thing->unlockPrice <= Coins() ? thing : nullptr;
  Ref<ContentDefinition> wish;
  for (const Ref<ContentDefinition>& item : pools->pool) {
    const bool canTake = !ItemPoolManager::IsLocked(item) && !SaveManager::Run().HasEntryFor(item);
    if (canTake && item->unlockPrice <= Coins() && (!wish || item->unlockPrice > wish->unlockPrice))
      wish = item;
  }
  return wish;
}

void Shopper::LeaveLevel() {
  hasShopped_ = hasSwapped_ = false;
  const int floor = SaveManager::CurrentRun() ? SaveManager::Run().floor : 0;
  if (floor < furthest_) return;
  furthest_ = floor;
  favourite_ = SaveManager::Instance()->profile.lastCharacter;
}

bool Shopper::WantsToBuy() const { return !hasShopped_ && FindWish(); }

bool Shopper::WantsToSwap() {
  constexpr float kOften = 0.3f;
  return !std::exchange(hasSwapped_, true) &&
         (std::exchange(regrets_, false) || dice_.value() < kOften);
}

bool Shopper::UsePage(Hands& hands) {
  const auto page = MenuPage::CurrentPage();
  const bool isMine = page && (page.Get() == CollectionViewer::Instance().Get() ||
                               page.Get() == RewardPresentation::Instance().Get() ||
                               page.Get() == ScrollMenuScreen::Instance().Get());
  if (std::exchange(page_, isMine ? Ref<Object>(page) : nullptr) != page && isMine) {
    pageStart_ = Time::unscaledTime;
    wishedKit_ = -1;
    coins_ = Coins();
  }
  if (!isMine) return false;
  hands.Walk({});
  if (Time::unscaledTime - pageStart_ > kLongestLook)
    hands.Tap(KeyCode::Escape);
  else if (page.Get() == CollectionViewer::Instance().Get())
    ChooseKit(hands);
  else if (page.Get() == RewardPresentation::Instance().Get())
    Buy(hands);
  else
    Swap(hands);
  return true;
}

/// One that is new and that he can pay, or one that is his: mostly who got furthest so far.
void Shopper::ChooseKit(Hands& hands) {
  constexpr float kFaithful = 0.7f;
  const CollectionViewer& viewer = *CollectionViewer::Instance();
  const auto& kits = viewer.Kits();
  const auto offer = CollectionViewer::FindOffer();
  if (wishedKit_ < 0 && offer && offer->valueA <= Coins())
    wishedKit_ = static_cast<int>(std::ranges::find(kits, offer) - kits.begin());
  const auto isFavourite = [this](const auto& kit) { return kit->Name() == favourite_; };
  if (const auto kit = std::ranges::find_if(kits, isFavourite);
      wishedKit_ < 0 && kit != kits.end() && dice_.value() < kFaithful)
    wishedKit_ = static_cast<int>(kit - kits.begin());
  while (wishedKit_ < 0) {
    const int drawn = dice_.Range(0, static_cast<int>(kits.size()));
    if (CollectionViewer::IsOwned(*kits[drawn])) wishedKit_ = drawn;
  }
  if (viewer.Index() != wishedKit_)
    return hands.Tap(viewer.Index() < wishedKit_ ? KeyCode::RightArrow : KeyCode::LeftArrow);
  if (CollectionViewer::IsOwned(*kits[wishedKit_])) {
    hands.Hold(KeyCode::Return, false);
    return hands.Tap(KeyCode::Return, 1);
  }
  hands.Hold(KeyCode::Return);
}

void Shopper::Buy(Hands& hands) {
  hasShopped_ = true;
  const auto wish = FindWish();
  const SortedEntryScreen& list = *RewardPresentation::Instance()->entryScreen;
  if (std::exchange(coins_, Coins()) != Coins()) ++bought;
  if (!wish) {
    hands.Hold(KeyCode::Return, false);
    return hands.Tap(KeyCode::Escape);
  }
  if (list.CurrentItem() == wish) {
    for (const KeyCode step : {KeyCode::DownArrow, KeyCode::RightArrow}) hands.Hold(step, false);
    constexpr float kLook = 0.5f;  // seconds; a page that just opens misses the key
    return hands.Hold(KeyCode::Return, Time::unscaledTime - pageStart_ > kLook);
  }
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
  if (Time::unscaledTime - pageStart_ > kTime && (!isInList || isEmpty))
    return hands.Tap(KeyCode::Escape, 0.3f);
  if (isEmpty) return hands.Tap(KeyCode::RightArrow, 0.3f);
  const float wish = dice_.value();
  if (wish < 0.4f && isInList) ++swapped;
  hands.Tap(wish < 0.4f   ? KeyCode::Return
            : wish < 0.8f ? KeyCode::DownArrow
                          : KeyCode::RightArrow,
            0.3f);
}

}  // namespace halvorn

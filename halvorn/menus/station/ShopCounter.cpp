/*
 * Runs a counter at which the player can buy: it decides when the probe may be used, shows whether
 * there is something to buy, and remembers a wish to leave. The way there and the page belong to
 * its PageViewStation. PlayerDockStation and EventDrivenActivator ask IsBeforePlayer, so that
 * lever and lift don't answer while he is occupied here.
 */
#include "halvorn/menus/station/ShopCounter.h"

#include <utility>

#include "engine/scene/Describe.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/menus/kit/CollectionViewer.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/station/PageViewStation.h"
#include "halvorn/menus/station/PlayerDockStation.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/start/PopupRequestQueue.h"

namespace halvorn {

DESCRIBE(ShopCounter, FIELDS(probe, station, lamp, mark, stand, goods))

void ShopCounter::Start() { probe->condition = Bind<&ShopCounter::IsOpen>(this); }

bool ShopCounter::IsOpen() {
  const auto player = PlayerCharacter::Instance();
  if (SaveManager::Run().runOver) return false;   // what he buys is for the next one
  if (PopupRequestQueue::Exists()) return false;  // or it would be gone after a single level
  const auto dock = PlayerDockStation::Instance();
  if (dock && (dock->IsSeated() || dock->viewer->IsBusy())) return false;
  return !player->runMode && !player->IsControlLocked() && !PlayerCharacter::pendingOutcome &&
         !station->IsBusy() && !RunResultsPresenter::Instance()->IsShown();
}

bool ShopCounter::IsBeforePlayer() {
  const auto counter = Instance();
  return counter && (counter->probe->IsActive() || counter->station->IsBusy());
}

bool ShopCounter::IsOnHisWay() {
  const auto counter = Instance();
  // Busy without its page being current means that he is still being led there.
  return counter && counter->station->IsBusy() && !counter->station->page->IsCurrent();
}

void ShopCounter::LateUpdate() {
  if (IsOnHisWay())
    leaves_ |= InputManager::GetButtonDown(InputActionId::Back);
  else if (std::exchange(leaves_, false) && station->IsBusy())
    station->page->Back();
}

void ShopCounter::Update() {
  const auto viewer = CollectionViewer::Instance();
  stand->SetActive(!viewer || !viewer->IsCurrent());
  const auto pools = ItemPoolManager::Instance();
  const auto offer = pools->FindCheapestOffer();
  const bool hasNews = offer && offer->unlockPrice <= SaveManager::Instance()->profile.currency;
  // An offer at 50 with 60 in the profile lights the lamp and can show the mark. With 40 both stay
  // off, and no companion is looked for. With no offer left, a companion lights the lamp alone.
  const bool sells = hasNews || (!offer && pools->FindCompanion());
  const auto player = PlayerCharacter::Instance();
  const bool isShut = PopupRequestQueue::Exists() || (player && player->runMode);
  goods->SetActive(!isShut);
  lamp->SetActive(sells && !isShut);
  mark->hidden = !hasNews || !IsOpen() || probe->IsActive();  // its words say it then
}

}  // namespace halvorn

/*
 * Tells how a run ended, page by page, and then leads out of it. ShowForDuration counts the loss
 * and sets a time, at which Update opens the page; Open stops the game, fills in the texts and
 * graphs and dims the pages. Update then lights them one after another; a first press shows them
 * all, a later one goes back. Leave lets time run again and finishes the run. The wait before
 * opening is in game time, everything after it in unscaled time, because the game stands still by
 * then.
 */
#include "halvorn/menus/results/RunStatsScreen.h"

#include <algorithm>
#include <utility>

#include "engine/base/Language.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/menus/pages/MenuScreenSet.h"
#include "halvorn/menus/results/UnlockedRow.h"
#include "halvorn/menus/results/WorldToScreenMapper.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/DeedSettings.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/start/PopupRequestQueue.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(RunStatsScreen,
         FIELDS(contentRoot, eventGraph, healthGraph, title, endText, adviceText, counterText,
                timeText, seedText, floorArcs, wonColour, lostColour, aheadColour, unlocked,
                nextText, wayOn, pages, pageFadeTime, pageHoldTime, openDelay),
         CALLS(ShowForDuration))

constexpr float kDimmedPage = 0.3f;

/// From his last moment on: nobody undoes it by leaving the game.
static void CountLoss() {
  // Called when he falls and again from Open, so the loss is counted even if the page is opened
  // without the wait. A level that hasn't begun costs nothing.
  const auto level = LevelManager::Instance();
  if (level && level->HasBegun()) level->CountLoss();
}

void RunStatsScreen::ShowForDuration() {
  CountLoss();
  // Zero means that no opening is due; Update puts it back to zero when the time has come.
  openTime_ = Time::time + openDelay;
  ShowNow();
}

void RunStatsScreen::Open() {
  SingletonPage::Open();
  contentRoot->SetActive(true);
  Fill();
  isShown_ = isPaging_ = true;
  isSkipping_ = false;
  pageIndex_ = 0;
  pageTimer_ = 0;
  constexpr float kHabit = 0.8f;  // seconds; he fires on until he sees that he has fallen
  // Unscaled, as the next line stops the game's time and the page would otherwise never take a
  // press.
  readableAt_ = Time::unscaledTime + kHabit;
  // Held under this page's name until Leave sets it back to 1.
  if (const auto pause = PauseController::Instance()) pause->SlowTime(this, 0);
  MenuScreenSet::EffectsOn();
  for (CanvasGroup& page : Alive(pages)) page.SetAlpha(kDimmedPage);
  CountLoss();
  const bool isAlone = PopupRequestQueue::Exists();  // a run may wait, which is not over
  title->text = Localizer::Translate(isAlone ? "It is over" : "The run is over");
  if (!isAlone) unlocked->Show();  // else a run tells of what is new
  // Has to be written before PlaceOffer and hasNews, which both ask whether it is empty.
  nextText->text = DescribeNextRun();
  PlaceOffer();
  const bool hasNews = !unlocked->IsEmpty() || !nextText->text.empty();
  unlocked->gameObject->SetActive(hasNews && !isAlone);
  wayOn->text = Localizer::Translate("Go on");  // to what he hasn't seen yet
}

/// Below what the next run will bring; alone in the middle once there is nothing left to bring.
void RunStatsScreen::PlaceOffer() {
  const auto offer = RectTransform::Of(*unlocked->offerText);
  // Mirrors the offer about the middle: with the next run's text at y 40 it goes to -40, and
  // without that text to 0. Its x stays.
  const float above = RectTransform::Of(*nextText)->AnchoredPosition().y;
  offer->SetAnchoredPosition({offer->AnchoredPosition().x, nextText->text.empty() ? 0 : -above});
}

void RunStatsScreen::Fill() {
  const RunStatistics* statistics = RunInventory::CurrentStatistics();
  const RunRecord* run = SaveManager::CurrentRun();
  // Without statistics or a run the page opens all the same, with its texts as they were.
  if (!statistics || !run) return;
  eventGraph->PlotEventTimes(statistics->eventTimes, statistics->elapsed);
  healthGraph->PlotSamples(statistics->healthSamples, statistics->elapsed);
  // Plotted now but kept back until Update reaches the page they belong to.
  eventGraph->Hide();
  healthGraph->Hide();
  timeText->text = TextFormat::FormatMinutesSeconds(run->playTime);
  adviceText->text = statistics->advice;
  seedText->text = run->seed ? Format(Localizer::Translate("Seed {0}"), run->seed) : "";
  ShowFloors(*run);
  counterText->text = TextFormat::FormatNonZero(statistics->currencyGained);
}

/// What is played by itself has one floor, or none.
void RunStatsScreen::ShowFloors(const RunRecord& run) {
  const std::string& who = run.statistics.lastAttacker;
  const auto map = RunMapManager::Instance();
  const bool isAlone = PopupRequestQueue::Exists();
  // Without a chosen level there is no floor to name, so the arcs are left as they are too.
  if (isAlone && !(map && map->selectedChoice)) {
    endText->text = who.empty() ? "" : Format(Localizer::Translate("{0} ended it"), who);
    return;
  }
  const int floor = isAlone ? map->selectedChoice->floor : run.floor;
  endText->text = who.empty()
                      ? Format(Localizer::Translate("It ended on floor {0}"), floor)
                      : Format(Localizer::Translate("{0} ended it on floor {1}"), who, floor);
  // A floor beyond the arcs counts as the last one. Floor 3 of five arcs gives last = 2: arcs 0
  // and 1 won, 2 lost, 3 and 4 ahead. A level played by itself shows no arc as won.
  const int arcs = static_cast<int>(floorArcs.size()), last = std::min(floor, arcs) - 1;
  for (int i = 0; i < arcs; ++i)
    floorArcs[i]->color = i == last ? lostColour : i < last && !isAlone ? wonColour : aheadColour;
}

/// Whatever comes soonest by playing on, and hasn't come by another way.
std::string RunStatsScreen::DescribeNextRun() {
  const auto pools = ItemPoolManager::Instance();
  if (!pools) return {};
  const auto inventory = RunInventory::Instance();
  int runs = 0;
  std::string name;
  for (const ContentDefinition& item : Alive(pools->pool)) {
    const Deed* deed = DeedSettings::Instance()->Find(item.requiredDiscovery);
    // Skips what no deed unlocks and what he already has.
    if (!deed || inventory->ContainsId(deed->name)) continue;
    const int left = deed->TimesOf("Runs") - inventory->HowOften("Runs");
    // A deed that asks for 5 runs, of which 3 are done, leaves 2. Nothing left means that runs
    // alone won't bring it. Of equals the first in the pool stays: 4, 2, 2 names the second item.
    if (left <= 0 || (runs > 0 && left >= runs)) continue;
    runs = left;
    name = item.DisplayName();
  }
  if (runs == 0) return {};
  return runs == 1 ? Format(Localizer::Translate("After the next run: {0}"), name)
                   : Format(Localizer::Translate("After {0} more runs: {1}"), runs, name);
}

void RunStatsScreen::Update() {
  if (openTime_ != 0 && Time::time > openTime_) {
    // Cleared first, so that the page opens once.
    openTime_ = 0;
    return Open();  // what is said over him goes on above it
  }
  if (!IsCurrent()) return;
  const bool isPressed =
      Time::unscaledTime > readableAt_ && (InputManager::GetButtonDown(InputActionId::GoOn) ||
                                           InputManager::GetButtonDown(InputActionId::Back));
  if (isPaging_) {
    // The press is remembered even while the page still fades in, and sounds once. Further presses
    // do nothing until the paging ends.
    if (isPressed && !std::exchange(isSkipping_, true)) SoundLibrary::PlayMenuStep();
    // The pages wait until the whole screen has faded in.
    if (group->Alpha() == 1) RevealPages();
  } else if (isPressed) {
    // Reached only in a later frame than the press that skipped, so one press can't both show
    // everything and leave.
    return Back();
  }
  // Both are called again in each frame from their page on, also after the paging has ended.
  if (IsOnLastTwoPages()) eventGraph->Reveal();
  if (IsOnLastPage()) healthGraph->Reveal();
}

void RunStatsScreen::RevealPages() {
  if (isSkipping_ || pages.empty()) {
    eventGraph->RevealAtOnce();
    healthGraph->RevealAtOnce();
    return ShowAllPages();
  }
  pageTimer_ += Time::unscaledDeltaTime;
  // A fade time of zero lights the page at once and avoids the division. Halfway through the fade
  // the alpha is 0.65, midway between 0.3 and 1.
  const float part = pageFadeTime > 0 ? Mathf::Clamp01(pageTimer_ / pageFadeTime) : 1;
  pages.at(pageIndex_)
      ->SetAlpha(Mathf::Lerp(kDimmedPage, 1, TweenUtility::Ease01(part, Easing::InOutCubic)));
  if (pageTimer_ <= pageFadeTime + pageHoldTime) return;
  pageTimer_ = 0;
  // Past the last page the paging ends here, which keeps the index above within its range.
  if (++pageIndex_ >= static_cast<int>(pages.size())) ShowAllPages();
}

void RunStatsScreen::ShowAllPages() {
  // From now on a press goes back, and IsOnLast holds for any count.
  isPaging_ = false;
  for (CanvasGroup& page : Alive(pages)) page.SetAlpha(1);
  wayOn->text = Localizer::Translate(PopupRequestQueue::Exists() ? "To the menu" : "Again");
}

bool RunStatsScreen::IsOnLast(int count) const {
  // With four pages a count of 2 holds from index 2 and a count of 1 from index 3. With fewer
  // pages than the count it holds from the start.
  return !isPaging_ || pageIndex_ >= static_cast<int>(pages.size()) - count;
}

void RunStatsScreen::Leave() {
  SingletonPage::Leave();
  isShown_ = false;
  contentRoot->SetActive(false);
  if (const auto pause = PauseController::Instance()) pause->SlowTime(this, 1);
  MenuScreenSet::EffectsOff();
  // Else he would lie there until the lift has had its say.
  if (const auto captions = OverlayCaptionPanel::Instance()) captions->Hush(false);
  // Last, when the page is put away and time runs again.
  if (const auto level = LevelManager::Instance()) level->FinishRun();
}

}  // namespace halvorn

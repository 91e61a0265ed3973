/*
 * Fills the result page of a cleared level and holds it until the player goes on. Begin takes the
 * chosen level from RunMapManager, hands the lines to ResultLines and fills the panels; from then
 * on Update calls Advance in each frame, until GoOn passes control to
 * RunFlowController::ShowNextPage. isActive_ marks the time between the two, and outside it Update
 * and LateUpdate do nothing. ShowPendingPopups is a separate way in, for the objectives of a level
 * about to begin, and Translate covers the texts of both.
 */
#include "halvorn/menus/results/RunEndSequence.h"

#include <algorithm>

#include "engine/base/Language.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/Layout.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/panels/IconTextGroup.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/results/UnlockedRow.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/platform/saves/RunRecord.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(RunEndSequence, FIELDS(title, resultPanels, modifierPanels, timePanel, rewardPanel,
                                earnedPanel, balancePanel, nonFinalObjects, weaponsHeader,
                                weaponIcons, startPopups, unlocked, offer, layoutBehaviour))

namespace {
constexpr float kLayoutDelay = 0.5f;

// Things that he has found stand side by side; many of them have no room for their names.
constexpr std::size_t kMostNames = 4;
constexpr float kNameWidth = 170, kSignWidth = 94;  // canvas units
}  // namespace

void RunEndSequence::Begin() {
  RunResultsPresenter::Instance()->ShowOutcome(RunResultsPresenter::Outcome::Level);
  // Needs a selected choice; Translate and ShowPendingPopups can do without one.
  const ContentRoller& choice = *RunMapManager::Instance()->selectedChoice;
  isFinalLevel_ = choice.floorDefinition->isFinal;
  for (GameObject& object : Alive(nonFinalObjects)) object.SetActive(!isFinalLevel_);

  isActive_ = true;
  BeginLines(resultPanels);
  // Takes the items out of the manager, so that they aren't told again after the next level.
  // found_ keeps them for WriteNames, which runs once more when the language changes.
  found_ = std::exchange(RunMapManager::Instance()->runEndItems, {});
  WriteNames();
  timePanel->SetTime(LevelManager::Instance()->TimeTaken());

  ShowModifiers(choice);
  ShowEarnings(choice);
  const bool tellsNews = SaveManager::Run().newestDiscovery.name.empty();  // or the next page does
  unlocked->gameObject->SetActive(tellsNews);
  if (tellsNews) unlocked->Show();
  offer->SetAlpha(0);
  StartCoroutine(RefreshLayout());
}

/// Of the place, and of what he has found there.
void RunEndSequence::WriteNames() {
  title->text = Format(Localizer::Translate("{0} is silent"),
                       RunMapManager::Instance()->selectedChoice->content->Title());
  weaponsHeader->SetActive(!found_.empty());
  // Four items get 170 units each and their names, five get 94 each and only their icons. Slots
  // past the end of found_ are switched off; items past the last slot aren't shown.
  const bool areNamed = found_.size() <= kMostNames;
  for (std::size_t i = 0; i < weaponIcons.size(); ++i) {
    weaponIcons[i]->gameObject->SetActive(i < found_.size());
    if (i >= found_.size()) continue;
    weaponIcons[i]->SetIcon(found_[i]);
    weaponIcons[i]->label->gameObject->SetActive(areNamed);
    const auto place = RectTransform::Of(*weaponIcons[i]);
    place->SetSizeDelta({areNamed ? kNameWidth : kSignWidth, place->SizeDelta().y});
  }
}

void RunEndSequence::Translate() {
  const auto choice = RunMapManager::Instance()->selectedChoice;
  if (!choice) return;
  for (const auto* panels : {&modifierPanels, &startPopups})
    for (std::size_t i = 0; i < std::min(choice->modifiers.size(), panels->size()); ++i)
      (*panels)[i]->SetTitle(choice->modifiers[i].title);
  // The objectives' titles may be on view before a level too, but the heading and the items belong
  // to the results alone.
  if (isActive_) WriteNames();
}

void RunEndSequence::ShowModifiers(const ContentRoller& choice) {
  const auto settings = CaptionSettings::Instance();
  std::vector<Ref<CaptionSequence>> captions;
  std::size_t achieved = 0;
  for (std::size_t i = 0; i < modifierPanels.size(); ++i) {
    const Ref<TimedPopupPanel> panel = modifierPanels[i];
    const bool isAsked = i < choice.modifiers.size();
    panel->gameObject->SetActive(isAsked);  // or there would be a gap
    if (!isAsked) {
      panel->Hide();
      continue;
    }
    const RunModifier& modifier = choice.modifiers[i];
    panel->Dim();
    panel->ShowModifier(modifier);
    if (!modifier.IsAchieved()) continue;
    ++achieved;
    const auto& own = modifier.definition->captions;
    captions.insert(captions.end(), own.begin(), own.end());
  }
  // One remark sums up the objectives: 3 of 3 gives allActive, 2 of 3 someActive, 0 of 3
  // noneActive. Without objectives it has to be left out, as 0 of 0 would count as all achieved.
  if (!choice.modifiers.empty())
    captions.push_back(achieved == choice.modifiers.size() ? settings->allActive
                       : achieved                          ? settings->someActive
                                                           : settings->noneActive);
  if (choice.leadFromPool) captions.push_back(settings->flaggedLevel);
  ShowCaption(captions);
}

void RunEndSequence::ShowEarnings(const ContentRoller& choice) {
  const int earnings = choice.Earnings();
  const int balance = SaveManager::Instance()->profile.currency;
  rewardPanel->SetCount(static_cast<int>(choice.BaseReward()), 0);
  earnedPanel->showSign = true;
  earnedPanel->SetCount(earnings, 0);
  balancePanel->showSign = false;
  // The profile holds the earnings already, so the sum before them is worked out backwards: a
  // balance of 500 with 120 earned gives 500 and 380.
  balancePanel->SetCount(balance, balance - earnings);
}

void RunEndSequence::ShowCaption(const std::vector<Ref<CaptionSequence>>& captions) {
  const RunRecord& run = SaveManager::Run();
  // Nothing is said if a discovery or a finished segment has its own page next; ShowNextPage tests
  // the same two values.
  if (!run.newestDiscovery.name.empty() || run.segmentComplete) return;
  const auto tracker = FirstEncounterTracker::Instance();
  const Ref<CaptionSequence> first = CaptionSettings::Instance()->runEnd;
  if (tracker->HasSeen(first)) {
    tracker->ShowRandom(captions, true);
  } else {
    tracker->Show(first);
  }
}

Routine RunEndSequence::RefreshLayout() {
  co_await Seconds(kLayoutDelay);
  // The behaviour is off until the end of the frame. Enabling it again and updating the canvases
  // at once lays the lines out with the sizes they have got since Begin.
  layoutBehaviour->SetEnabled(false);
  co_await EndOfFrame();
  layoutBehaviour->SetEnabled(true);
  Canvas::ForceUpdateCanvases();
}

void RunEndSequence::Update() {
  if (!isActive_) return;
  constexpr float kPace = 4;  // a second
  // From 0 to 1 takes a quarter of a second. After the last level it doesn't wait for the lines,
  // since there a single press may leave the page.
  if (IsWhole() || isFinalLevel_) offer->FadeTowards(1, kPace * Time::deltaTime);
  if (Advance(isFinalLevel_)) GoOn();
}

/// What the lift says of the level has no point any more before the board, which needs its words.
static void EndPraise() {
  if (const auto captions = OverlayCaptionPanel::Instance()) captions->Hush(true);
}

void RunEndSequence::GoOn() {
  isActive_ = false;
  EndPraise();
  RunFlowController::Instance()->ShowNextPage();
}

void RunEndSequence::LateUpdate() {
  if (isActive_) RunResultsPresenter::MovePlayerToStandPoint();
}

void RunEndSequence::ShowPendingPopups() {
  const auto station = PlayerStartAnchor::Instance();
  if (station && station->startDisplay) station->startDisplay->SetActive(true);
  const auto choice = RunMapManager::Instance()->selectedChoice;
  for (std::size_t i = 0; i < startPopups.size(); ++i) {
    if (!choice || i >= choice->modifiers.size()) {
      startPopups[i]->Hide();
      continue;
    }
    startPopups[i]->Dim();
    startPopups[i]->ShowRecord(choice->modifiers[i]);
  }
  if (const Ref<RectTransform> area = RectTransform::Of(*this))
    LayoutRebuilder::ForceRebuildLayoutImmediate(*area);
}

}  // namespace halvorn

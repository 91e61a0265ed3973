/*
 * Fills the result lines with play time and currency, and starts the next sequence once they are
 * through. Show writes the title, starts the lines and sets the values; Update calls Advance while
 * the page is shown and closes it when that returns true.
 */
#include "halvorn/menus/results/TimedEventPage.h"

#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/platform/saves/RunRecord.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

DESCRIBE(TimedEventPage, FIELDS(titleText, panels, timePanel, currencyPanel))

int TimedEventPage::LoopCount(int floor, bool extraFirstFloor) {
  int count = 0;
  for (; floor > 0; ++count) floor -= extraFirstFloor && floor <= 7 ? 7 : 6;
  return count;
}

void TimedEventPage::Start() {
  Localizer::LanguageChanged.AddListener(Bind<&TimedEventPage::WriteTitle>(this));
}

void TimedEventPage::WriteTitle() {
  if (!isShown_) return;
  const RunRecord& run = SaveManager::Run();
  const int loops = LoopCount(run.floor, run.extraFirstFloor);
  titleText->text = Localizer::Translate("The sun is up");
  // Three segments give "round 2"; one or two give no number.
  if (loops > 2) titleText->text += Text(" - ", Localizer::Translate("round"), " ", loops - 1);
}

void TimedEventPage::Show() {
  isShown_ = true;
  RunResultsPresenter::Instance()->FadeToEventGroup();
  if (!OverlayCaptionPanel::Instance()->IsOverlayActive())
    FirstEncounterTracker::Instance()->ShowRandom(CaptionSettings::Instance()->summaryList, true);

  WriteTitle();
  BeginLines(panels);
  timePanel->SetTime(SaveManager::Run().playTime);
  // This is the whole balance and not a gain, so it gets no plus.
  currencyPanel->showSign = false;
  currencyPanel->SetCount(SaveManager::Instance()->profile.currency, 0);
}

void TimedEventPage::Update() {
  if (!isShown_ || !Advance()) return;
  isShown_ = false;
  RunFlowController::Instance()->StartSequence();
}

void TimedEventPage::LateUpdate() {
  if (isShown_) RunResultsPresenter::MovePlayerToStandPoint();
}

}  // namespace halvorn

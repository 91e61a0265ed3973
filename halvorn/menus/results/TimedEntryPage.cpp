/*
 * Presents the newest discovery of a run until the player goes on. Show reads it from the saved
 * run, fills title, picture, row and caption, and opens the panel; Update waits for the key,
 * clears the discovery and asks RunFlowController for the next page. While the page is shown,
 * LateUpdate keeps moving the player to his stand point.
 */
#include "halvorn/menus/results/TimedEntryPage.h"

#include <algorithm>

#include "engine/base/Language.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/results/UnlockedRow.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/RunRecord.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/RunMapManager.h"

namespace halvorn {

DESCRIBE(TimedEntryPage, FIELDS(titleText, panelRoot, picture, unlocked))

void TimedEntryPage::Start() {
  Localizer::LanguageChanged.AddListener(Bind<&TimedEntryPage::WriteTitle>(this));
}

void TimedEntryPage::WriteTitle() {
  // Also called when the language changes, at which time there may be no discovery to name.
  if (!isShown_) return;
  // With its article, as places have: other languages have more than one.
  const std::string name = Text("The ", SaveManager::Run().newestDiscovery.name);
  titleText->text =
      Format(Localizer::Translate("{0} is silent"), Localizer::Translate(name, Localizer::kThings));
}

void TimedEntryPage::Show() {
  // Has to come before WriteTitle, which writes nothing while the page isn't shown.
  isShown_ = true;
  RunResultsPresenter::Instance()->FadeToEntryGroup();
  const std::string key = SaveManager::Run().newestDiscovery.name;
  WriteTitle();
  // Without a match the picture keeps the sprite it had.
  for (const ContentEntry& entry : RunMapManager::Instance()->selectedChoice->entries)
    if (entry.nameKey == key) picture->sprite = entry.icon;
  unlocked->Show(key);

  const auto& captions = CaptionSettings::Instance()->unlockCaptions;
  const auto caption = std::find_if(captions.begin(), captions.end(),
                                    [&](const auto& entry) { return entry.unlockKey == key; });
  if (caption != captions.end() && caption->caption) {
    FirstEncounterTracker::Instance()->Show(caption->caption);
  } else {
    Log::Error(Text("No caption tells of having unlocked \"", key, "\""), this);
  }

  // Opened at 100 seconds, the page takes no key before 101.25.
  inputReadyTime_ = Time::unscaledTime + kInputDelay;
  panelRoot->SetActive(true);
}

void TimedEntryPage::Update() {
  if (!isShown_ || Time::unscaledTime < inputReadyTime_) return;
  if (!RunFlowController::CanTakeInput()) return;
  if (!InputManager::GetButtonDown(InputActionId::GoOn)) return;
  isShown_ = false;
  panelRoot->SetActive(false);
  // Cleared no earlier than this, because WriteTitle reads the name again if the language changes
  // while the page is open.
  SaveManager::Run().newestDiscovery = {};
  RunFlowController::Instance()->ShowNextPage();
}

void TimedEntryPage::LateUpdate() {
  if (isShown_) RunResultsPresenter::MovePlayerToStandPoint();
}

}  // namespace halvorn

#include "halvorn/menus/results/TimedEntryPage.h"

#include <algorithm>

#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/panels/IconTextGroup.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/results/TimedEventPage.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/ItemPoolManager.h"
#include "halvorn/run/RunRecord.h"

namespace halvorn {

DESCRIBE(TimedEntryPage, FIELDS(titleText, panelRoot, entryPrefab, entryParent))

static constexpr float kInputDelay = 1.25;

void TimedEntryPage::Show() {
  RunResultsPresenter::Instance()->FadeToEntryGroup();
  const std::string key = SaveManager::Run().newestDiscovery.name;
  titleText->text = key;
  ShowItems(key);

  const auto& captions = CaptionSettings::Instance()->unlockCaptions;
  const auto caption = std::find_if(captions.begin(), captions.end(),
                                    [&](const auto& entry) { return entry.unlockKey == key; });
  if (caption != captions.end() && caption->caption) {
    FirstEncounterTracker::Instance()->Show(caption->caption, false, false);
  } else {
    Log::Error(Text("No caption tells of having unlocked \"", key, "\""), this);
  }

  isShown_ = true;
  inputReadyTime_ = Time::unscaledTime + kInputDelay;
  panelRoot->SetActive(true);
  for (Transform* picture : panelRoot->transform->Children())
    picture->gameObject->SetActive(picture->gameObject->Name() == key);
}

void TimedEntryPage::ShowItems(const std::string& key) {
  for (IconTextGroup& entry : Alive(entries_)) Object::Destroy(entry.gameObject);
  entries_.clear();
  for (const Ref<ContentDefinition>& item : ItemPoolManager::Instance()->pool) {
    if (item->requiredDiscovery != key) continue;
    const auto entry = Object::Instantiate(entryPrefab, entryParent);
    entry->SetIcon(item);
    entries_.push_back(entry);
  }
}

void TimedEntryPage::Update() {
  if (!isShown_ || Time::unscaledTime < inputReadyTime_) return;
  if (!InputManager::GetButtonDown(InputActionId::GoOn)) return;
  isShown_ = false;
  panelRoot->SetActive(false);
  RunRecord& run = SaveManager::Run();
  run.newestDiscovery = {};
  if (run.segmentComplete) {
    TimedEventPage::Instance()->Show();
  } else {
    RunFlowController::Instance()->StartSequence();
  }
}

void TimedEntryPage::LateUpdate() {
  if (isShown_) RunResultsPresenter::MovePlayerToStandPoint();
}

}  // namespace halvorn

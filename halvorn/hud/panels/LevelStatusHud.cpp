#include "halvorn/hud/panels/LevelStatusHud.h"

#include <algorithm>
#include <vector>

#include "engine/base/Scratch.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/hud/panels/HudIconWidget.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/objects/HierarchyUtility.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(LevelStatusHud, FIELDS(group, countAObject, countBObject, countAText, countBText,
                                counterGroup, counterText, alertObject, alertWidget, entryParent,
                                entryPrefab, maxShownEntries, overflowText))

void LevelStatusHud::Start() {
  Localizer::LanguageChanged.AddListener(Bind<&LevelStatusHud::Translate>(this),
                                         {.alwaysActive = true});
}

/// What is translated when it is written is written anew.
void LevelStatusHud::Translate() {
  if (const auto player = PlayerCharacter::Instance())
    for (const auto& holder : player->GetItemSequence()) holder->RefreshHud();
  const auto level = LevelManager::Instance();
  if (!level) return;
  if (const auto choice = level->levelChoice)
    for (RunModifier& objective : choice->modifiers)
      objective.definition->Write(objective, *choice);
  for (const WorldItem& item : Alive(level->worldItems))
    if (item.hudIcon) item.hudIcon->titleText->text = item.GetLocalizedName();
}

// ---- Things to find ----------------------------------------------------------------------------

Ref<GameObject> LevelStatusHud::AddEntry() {
  const auto entry = Instantiate(entryPrefab, entryParent);
  ShowChildren();
  return entry;
}

void LevelStatusHud::Feature(const HudIconWidget& icon) {
  Transform* entry = icon.transform;
  while (entry && entry->Parent() != entryParent) entry = entry->Parent().Get();
  if (!entry) return;
  entry->SetSiblingIndex(0);
  ShowChildren();
}

void LevelStatusHud::ClearEntries() {
  overflowText->text.clear();
  HierarchyUtility::DestroyChildren(*entryParent);  // or they would count with the next ones
}

void LevelStatusHud::ShowChildren() {
  struct Row {
    HudIconWidget* icon;
    int things;
  };
  Scratch<std::vector<Row>> rows;
  for (const Transform* entry : entryParent->Children()) {
    const auto icon = entry->GetComponentInChildren<HudIconWidget>(true);
    if (icon->dismissed) continue;
    const auto same =
        std::ranges::find_if(*rows, [&](const Row& row) { return row.icon->TellsTheSame(*icon); });
    const bool isNew = same == rows->end();
    if (isNew)
      rows->push_back({icon.Get(), 1});
    else
      ++same->things;
    entry->gameObject->SetActive(isNew && std::ssize(*rows) <= maxShownEntries);
  }
  for (const Row& row : *rows) row.icon->ShowNumber(row.things);
  const auto count = static_cast<int>(rows->size());
  overflowText->text = count > maxShownEntries ? Text("+", count - maxShownEntries) : "";
}

// ---- Numbers -----------------------------------------------------------------------------------

void LevelStatusHud::Update() {
  const auto board = RunResultsPresenter::Instance();
  const auto player = PlayerCharacter::Instance();
  const bool isAtBase = player && !player->runMode;
  constexpr float kPace = 5;  // a second
  const float alpha = isAtBase || (board && board->IsShown()) ? 0 : 1;
  group->SetAlpha(Mathf::MoveTowards(group->Alpha(), alpha, kPace * Time::unscaledDeltaTime));
  const auto level = LevelManager::Instance();
  if (!level) return;
  ShowChildren();  // one of several may have begun to count, or been taken
  SetCounter(countAObject, countAText, static_cast<int>(level->kindOneTrackers.size()),
             lastCountA_);
  SetCounter(countBObject, countBText, static_cast<int>(level->kindZeroTrackers.size()),
             lastCountB_);
  ShowAlert();

  if (!player || std::exchange(lastCounter_, player->flaggedItemCount) == player->flaggedItemCount)
    return;
  constexpr float kNone = 0.5f;
  counterGroup->SetAlpha(lastCounter_ > 0 ? 1 : kNone);
  counterText->text = lastCounter_ > 0 ? Text(lastCounter_) : "–";
}

/// The last 0 is read before it goes.
void LevelStatusHud::SetCounter(Ref<GameObject> object, Ref<Label> text, int value, int& last) {
  constexpr float kPace = 3;  // a second
  const auto fade = object->GetComponent<CanvasGroup>();
  fade->SetAlpha(
      Mathf::MoveTowards(fade->Alpha(), value != 0 ? 1 : 0, kPace * Time::unscaledDeltaTime));
  object->SetActive(fade->Alpha() > 0);
  if (std::exchange(last, value) != value) text->text = Text(value);
}

void LevelStatusHud::ShowAlert() {
  const auto alerts = LevelAlertManager::Instance();
  if (!alerts || !alerts->HasAlertTime()) {
    alertWidget->HideCountdown();
    if (alertObject && !alertWidget->isActiveAndEnabled()) alertObject->SetActive(false);
    lastAlertSeconds_ = -1;
    return;
  }
  const int seconds = static_cast<int>(alerts->alertEndTime - Time::time);
  if (std::exchange(lastAlertSeconds_, seconds) == seconds) return;
  if (alertObject) alertObject->SetActive(true);
  alertWidget->ShowCountdown(static_cast<float>(seconds));
}

}  // namespace halvorn

/*
 * Keeps the level's part of the HUD up to date: a list of entries, two counts of trackers, a
 * counter of flagged items and the alarm's countdown. AddEntry makes an entry for its caller to
 * fill; ShowChildren merges equal ones, limits the rows and hands over to PlaceEntries, which lays
 * them out. Update repeats this each frame while there is a level, after telling the entries
 * whether they could be read. The numbers are compared with those last shown, and their texts are
 * written only on a change.
 */
#include "halvorn/hud/panels/LevelStatusHud.h"

#include <algorithm>
#include <vector>

#include "engine/base/Scratch.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/hud/Notices.h"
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

DESCRIBE(LevelStatusHud,
         FIELDS(group, countTitle, countAObject, countBObject, countAText, countBText, countASign,
                countBSign, counterGroup, counterText, alertObject, alertWidget, entryParent,
                entryPrefab, maxShownEntries, maxNamedEntries, overflowText))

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
  // ShowChildren runs before the caller has filled the widget; the next pass in Update sorts it by
  // what it then tells.
  const auto entry = Instantiate(entryPrefab, entryParent);
  ShowChildren();
  return entry;
}

void LevelStatusHud::Feature(const HudIconWidget& icon) {
  // Climbs from the widget to the entry directly under entryParent, as the widget may lie deeper;
  // one that isn't in the list ends at null and is left alone.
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
    // Kept in a variable because push_back may move the rows and leave the iterator invalid.
    const bool isNew = same == rows->end();
    if (isNew)
      rows->push_back({icon.Get(), 1});
    else
      ++same->things;
    // The row has been added already, so with a limit of 10 the tenth is shown and the eleventh
    // isn't. With 13 different rows the text below says +3; repeats of one row don't add to it.
    entry->gameObject->SetActive(isNew && std::ssize(*rows) <= maxShownEntries);
  }
  for (const Row& row : *rows) row.icon->ShowNumber(row.things);
  const auto count = static_cast<int>(rows->size());
  overflowText->text = count > maxShownEntries ? Text("+", count - maxShownEntries) : "";
  PlaceEntries();
}

/// Signs side by side from the right; below them, one under the other, what has its name.
void LevelStatusHud::PlaceEntries() const {
  constexpr float kGap = 10;  // canvas units
  RectTransform& list = *RectTransform::Of(*entryParent);
  Scratch<std::vector<HudIconWidget*>> shown, signs, named;
  for (const Transform* entry : entryParent->Children())
    if (entry->gameObject->activeSelf())
      shown->push_back(entry->GetComponentInChildren<HudIconWidget>(true).Get());
  // What counts does so on its sign, too.
  const auto news = std::ranges::count_if(*shown, &HudIconWidget::IsNew);
  for (HudIconWidget* icon : *shown) {
    // A new entry needs only a free place among the named, but one that merely counts must leave
    // room for the new ones. With four places and three new ones, a counting entry at the head of
    // the list gets its name, as 0 + 3 < 4, and a second one after it stays a sign.
    const auto others = icon->IsNew() ? 0 : news;
    const bool isNamed =
        (icon->IsNew() || icon->Counts()) && std::ssize(*named) + others < maxNamedEntries;
    (isNamed ? named : signs)->push_back(icon);
  }
  Vector2 place;
  float height = 0;
  const auto beginRow = [&] { place = {0, place.y - height - kGap}; };
  for (HudIconWidget* icon : *signs) {
    height = RectTransform::Of(*icon)->Height();
    const float width = icon->SignWidth();
    // x runs from 0 to the left. In a list 300 wide, signs of 90 stand at 0, -100 and -200; a
    // fourth would need 390 and begins a new row.
    if (width - place.x > list.Width()) beginRow();
    icon->Stand(place, false);
    place.x -= width + kGap;
  }
  if (!signs->empty()) beginRow();
  for (HudIconWidget* icon : *named) {
    height = RectTransform::Of(*icon)->Height();
    icon->Stand(place, true);
    beginRow();
  }
  // The last beginRow has gone one gap too far, which is taken back here; with no entries y is 0
  // and the height is held at 0.
  list.SetSize(Axis::Vertical, std::max(-place.y - kGap, 0.f));
}

/// Nothing that covers or hides them does so.
bool LevelStatusHud::AreEntriesSeen() const {
  // A group that is still fading counts as cover too, so that time isn't taken for reading.
  for (Ref<Transform> parent = entryParent; parent; parent = parent->Parent())
    if (const auto cover = parent->GetComponent<CanvasGroup>(); cover && cover->Alpha() < 1)
      return false;
  return LevelManager::CanAct();
}

// ---- Numbers -----------------------------------------------------------------------------------

void LevelStatusHud::Update() {
  const auto board = RunResultsPresenter::Instance();
  const auto player = PlayerCharacter::Instance();
  const bool isAtBase = player && !player->runMode;
  constexpr float kPace = 5;  // a second
  const float alpha = isAtBase || (board && board->IsShown()) ? 0 : 1;
  // Runs before the check for a level, so that the HUD fades even without one, and on unscaled
  // time, so that a halted game doesn't stop it.
  group->FadeTowards(alpha, kPace * Time::unscaledDeltaTime);
  const auto level = LevelManager::Instance();
  if (!level) return;
  const bool areSeen = AreEntriesSeen();
  for (const Transform* entry : entryParent->Children()) {
    const auto icon = entry->GetComponentInChildren<HudIconWidget>(true);
    areSeen ? icon->LetRead(Time::deltaTime) : icon->Interrupt();
  }
  ShowChildren();  // one of several may have begun to count, or been taken
  SetCounter(countAObject, countAText, countASign, level->kindOneTrackers, lastCountA_);
  SetCounter(countBObject, countBText, countBSign, level->kindZeroTrackers, lastCountB_);
  countTitle->SetAlpha(std::max(countAObject->GetComponent<CanvasGroup>()->Alpha(),
                                countBObject->GetComponent<CanvasGroup>()->Alpha()));
  ShowAlert();

  ShowKeys();
}

/// That he has none is told when he has used the last.
void LevelStatusHud::ShowKeys() {
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  const int before = std::exchange(lastCounter_, player->flaggedItemCount);
  if (before != lastCounter_) {
    // lastCounter_ starts at -1, so having none at first is no news; only a change from 1 or more
    // is.
    if (before > 0) keysNews_ = kNewsTime;
    counterText->text = lastCounter_ > 0 ? Text(lastCounter_) : "–";
  }
  keysNews_ -= Time::deltaTime;
  constexpr float kNone = 0.5f, kPace = 4;  // a second
  const float alpha = lastCounter_ > 0 ? 1 : keysNews_ > 0 ? kNone : 0;
  counterGroup->FadeTowards(alpha, kPace * Time::unscaledDeltaTime);
  counterGroup->gameObject->SetActive(counterGroup->Alpha() > 0 || alpha > 0);
}

/// The last 0 is read before it goes.
void LevelStatusHud::SetCounter(Ref<GameObject> object, Ref<Label> text, Ref<Image> sign,
                                const std::vector<Ref<TargetTracker>>& machines, int& last) {
  const int value = static_cast<int>(machines.size());
  constexpr float kPace = 3;  // a second
  const auto fade = object->GetComponent<CanvasGroup>();
  fade->FadeTowards(value != 0 ? 1 : 0, kPace * Time::unscaledDeltaTime);
  object->SetActive(fade->Alpha() > 0);
  if (std::exchange(last, value) == value) return;
  text->text = Text(value);
  // With none left there is no front() to take a sign from, so the last sign stays while the count
  // fades.
  if (value == 0) return;
  // A great one's sign would tell of as many great ones.
  const auto usual = std::ranges::find_if(machines, [](const Ref<TargetTracker>& machine) {
    return machine->ownBody && machine->ownBody->kind == BodyKind::Machine;
  });
  const auto body = (usual != machines.end() ? *usual : machines.front())->ownBody;
  if (body && body->icon) sign->sprite = body->icon;
}

void LevelStatusHud::ShowAlert() {
  const auto alerts = LevelAlertManager::Instance();
  if (!alerts || !alerts->HasAlertTime()) {
    alertWidget->HideCountdown();
    if (alertObject && !alertWidget->isActiveAndEnabled()) alertObject->SetActive(false);
    // Makes the next alarm's first number count as a change, even if it equals the last one shown.
    lastAlertSeconds_ = -1;
    return;
  }
  // Cut to whole seconds: 7.9 left is handed on as 7, and the widget is called once for each new
  // number.
  const int seconds = static_cast<int>(alerts->alertEndTime - Time::time);
  if (std::exchange(lastAlertSeconds_, seconds) == seconds) return;
  if (alertObject) alertObject->SetActive(true);
  alertWidget->ShowCountdown(static_cast<float>(seconds));
}

}  // namespace halvorn

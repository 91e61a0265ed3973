/*
 * Runs the settings menu, its dialogs, the choice of difficulty, and two pages with their own ways
 * of moving about: tabs and ordered links. The options, root and difficulty pages prepare their
 * rows or texts before GameplayMenuPage::Open, whereas the tabbed page picks its panel afterwards.
 * Options are reread when their page opens and saved when the root page is left. Controller rows
 * are set on opening and again by a callback when controllers change.
 */
#include "halvorn/menus/pages/SettingsPages.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "engine/services/FeedbackForm.h"
#include "engine/ui/Label.h"
#include "halvorn/menus/FeatureSettings.h"
#include "halvorn/menus/FeedbackReportFiller.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/options/OptionBase.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/input/PlatformInput.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/choice/ContentRollSettings.h"

namespace halvorn {

DESCRIBE(OptionsPage, FIELDS(controllerRows))
DESCRIBE(SettingsRootPage, FIELDS(controllerRow, feedbackRow), CALLS(OpenFeedback))
DESCRIBE(ConfirmDialogPage, FIELDS(messageText), CALLS(Confirm))
DESCRIBE(MessagePage, FIELDS(messageText))
DESCRIBE(DifficultySelectPage, FIELDS(choices), CALLS(Choose))
DESCRIBE(TabbedPage, FIELDS(currentPanel, tabAnchors, panels, marker), CALLS(ShowTab))
AT_START(GoTogether("TabbedPage", {"panels", "tabAnchors"}));
DESCRIBE(OrderedMenuPage, FIELDS(firstElement), MUST_HAVE(firstElement))

void OptionsPage::ShowControllerRows() {
  const bool hasController = InputManager::QueryControllerState() > 0;
  for (GameObject& row : Alive(controllerRows)) row.SetActive(hasController);
}

void OptionsPage::Open() {
  ShowControllerRows();
  PlatformInput::TellOfControllers(Bind<&OptionsPage::OnControllersChanged>(this));
  GameplayMenuPage::Open();
  // The true takes in inactive children, so rows that appear later with a controller hold the
  // stored value as well.
  for (const Ref<OptionBase>& option : GetComponentsInChildren<OptionBase>(true)) option->Reload();
}

void SettingsRootPage::ShowControllerRow() {
  if (controllerRow) controllerRow->SetActive(InputManager::QueryControllerState() > 0);
}

void SettingsRootPage::Open() {
  ShowControllerRow();
  PlatformInput::TellOfControllers(Bind<&SettingsRootPage::OnControllersChanged>(this));
  const auto features = FeatureSettings::Instance();
  if (feedbackRow) feedbackRow->SetActive(features->asksForFeedback || features->feedbackEntry);
  GameplayMenuPage::Open();
}

void SettingsRootPage::Leave() {
  // While the feedback form is shown, going back closes just the form; the options are saved the
  // next time, when the page itself is left.
  if (const auto form = FeedbackForm::Instance(); form && form->IsShown()) return form->Close();
  SaveManager::Options().Save();
  GameplayMenuPage::Leave();
}

void SettingsRootPage::OpenFeedback() {
  const auto form = FeedbackForm::Instance();
  if (!form) return;
  // Whoever finds it unasked tests the game, and may write more than one.
  const bool isTest = FeatureSettings::Instance()->feedbackEntry;
  form->Open(isTest ? FeedbackReportFiller::Now() + "\n" : "");
}

void ConfirmDialogPage::ShowQuestion(std::string_view text, Delegate<void()> onYes,
                                     Delegate<void()> onNo) {
  messageText->text = text;
  // Both delegates are in place before the page opens. A question still unanswered is replaced,
  // and neither of its delegates is called.
  onConfirm_ = onYes;
  onCancel_ = onNo;
  Open();
}

void ConfirmDialogPage::Confirm() { Answer(onConfirm_); }
// Leaving without Confirm gives the second answer; for a notice that one is empty, so the page
// just closes.
void ConfirmDialogPage::Leave() { Answer(onCancel_); }

/// The answer may open the next page, so this one is closed by then.
void ConfirmDialogPage::Answer(const Delegate<void()>& answer) {
  // A copy, because answer refers to one of the two members cleared next.
  const Delegate<void()> action = answer;
  // Cleared before the action runs, as it may ask a new question on this same page and set them
  // anew.
  onConfirm_ = onCancel_ = {};
  // The base class version, since this class's own Leave would answer again.
  GameplayMenuPage::Leave();
  if (action && action.IsAlive()) action();
}

void MessagePage::Show(std::string_view text) {
  messageText->text = text;
  Open();
}

/// "+50 %"
static std::string Change(float factor) {
  // Rounded, not cut off: 1.15 as a float gives just under 15, and would otherwise show as 14.
  const int percent = static_cast<int>(std::lround((factor - 1) * 100));
  return Text(percent < 0 ? "−" : "+", std::abs(percent), " %");
}

/// What is different from a game as it is meant.
static std::string DescribeChanges(const DifficultyLevel& level) {
  // A default-constructed level is the yardstick; a value equal to its default isn't mentioned.
  const DifficultyLevel usual;
  std::string text;
  const auto add = [&](std::string_view term, const auto& value) {
    text += Text(text.empty() ? "" : " · ", Format(Localizer::Translate(term), value));
  };
  if (level.damageFactor != usual.damageFactor) add("Your hits {0}", Change(level.damageFactor));
  if (level.hurtFactor != usual.hurtFactor) add("Their hits {0}", Change(level.hurtFactor));
  if (level.rechargeFactor != usual.rechargeFactor)
    add("Recharging {0}", Change(level.rechargeFactor));
  if (level.speedFactor != usual.speedFactor) add("Their speed {0}", Change(level.speedFactor));
  if (level.damagePerHit != usual.damagePerHit) add("Each hit costs {0}", level.damagePerHit);
  // An amount, not a factor, so it is first divided by the usual one: 30 against 20 is 1.5, "+50
  // %".
  if (level.pickupAmount != usual.pickupAmount)
    add("Healing {0}", Change(level.pickupAmount / usual.pickupAmount));
  if (level.bonusChance != usual.bonusChance)
    add("Drops {0}", Change(level.bonusChance / usual.bonusChance));
  return text;
}

void DifficultySelectPage::Open() {
  const auto& levels = ContentRollSettings::Instance()->difficulties;
  for (std::size_t i = 0; i < std::min(choices.size(), levels.size()); ++i) {
    const std::string changes = DescribeChanges(levels[i]);
    choices[i]->text = Text(Localizer::Translate(levels[i].name), "\n<size=27>",
                            Localizer::Translate(levels[i].label), "</size>");
    if (!changes.empty()) choices[i]->text += Text("\n<size=24>", changes, "</size>");
    // Compared by address, so levels has to stay a reference: no element of a copy could match.
    if (&levels[i] == SaveManager::CurrentDifficulty())
      opensWith = choices[i]->GetComponentInParent<SelectableElement>(true);
  }
  GameplayMenuPage::Open();
}

void DifficultySelectPage::Choose(int index) {
  SaveManager::Instance()->profile.difficultyIndex = index;
  SaveManager::Instance()->WriteProfile();  // he may leave the game right from the pause
  if (const auto menu = MainMenuController::Instance()) return menu->StartGame();
  Back();
}

void TabbedPage::Open() {
  GameplayMenuPage::Open();
  StartCoroutine(ShowFirstTab());
}

/// The tabs have their places only after the first frame.
Routine TabbedPage::ShowFirstTab() {
  co_await EndOfFrame();
  ShowTab(0);
}

void TabbedPage::ShowTab(int index) {
  if (index < 0 || index >= std::ssize(panels) || index >= std::ssize(tabAnchors))
    return Log::Error(Text("There is no tab ", index), this);
  // Hidden before the new one is shown, so that choosing the current tab again leaves it visible.
  if (currentPanel) currentPanel->SetActive(false);
  currentPanel = panels[index];
  currentPanel->SetActive(true);
  marker->SetPosition(tabAnchors[index]->Position());
  // The selected row may lie on the panel just hidden.
  if (selected && !selected->isActiveAndEnabled()) SelectFirstActive();
}

void OrderedMenuPage::Awake() {
  GameplayMenuPage::Awake();
  if (!firstElement) return;
  std::erase(elements, firstElement);
  // Erased and put back in front, so it is in the list just once and comes first, even if it
  // wasn't there before.
  elements.insert(elements.begin(), firstElement);
  // Each row but the first must be the orderedNext of some element; a row that isn't is logged,
  // and stays in the list.
  for (const Ref<SelectableElement>& row : elements)
    if (row != firstElement &&
        !std::ranges::count(elements, row, [](const auto& other) { return other->orderedNext; }))
      Log::Error("Keys never reach this row: no orderedNext leads to it",
                 row->transform->Parent()->gameObject);
}

void OrderedMenuPage::SelectPrevious() { Walk(&SelectableElement::orderedPrevious); }
void OrderedMenuPage::SelectNext() { Walk(&SelectableElement::orderedNext); }

/// Where the way ends among absent elements, the one it began at stays chosen.
void OrderedMenuPage::Walk(Ref<SelectableElement> SelectableElement::*link) {
  if (elements.empty() || selectionLocked) return;
  Ref<SelectableElement> element = selected ? (*selected).*link : FirstElement();
  if (!element) return;
  // Steps over inactive elements, so a link to an inactive one leads on to the next active one
  // behind it. The count ends a ring of links with nothing active in it after as many steps as
  // there are elements.
  for (std::size_t i = 0; element && !element->isActiveAndEnabled(); ++i)
    element = i < elements.size() ? (*element).*link : nullptr;
  if (element && element != selected) SelectableElement::SelectWithCue(*element);
}

}  // namespace halvorn

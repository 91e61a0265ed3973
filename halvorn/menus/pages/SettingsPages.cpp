#include "halvorn/menus/pages/SettingsPages.h"

#include "engine/scene/Describe.h"
#include "engine/services/FeedbackForm.h"
#include "engine/ui/Label.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/options/OptionBase.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"

namespace halvorn {

DESCRIBE(OptionsPage)
DESCRIBE(SettingsRootPage, FIELDS(controllerRow), CALLS(OpenFeedback))
DESCRIBE(ConfirmDialogPage, FIELDS(messageText), CALLS(Confirm))
DESCRIBE(MessagePage, FIELDS(messageText))
DESCRIBE(DifficultySelectPage, CALLS(Choose))

void OptionsPage::Open() {
  GameplayMenuPage::Open();
  for (const Ref<OptionBase>& option : GetComponentsInChildren<OptionBase>(true)) option->Reload();
}

void SettingsRootPage::Open() {
  if (controllerRow) controllerRow->SetActive(InputManager::QueryControllerState() > 0);
  GameplayMenuPage::Open();
}

void SettingsRootPage::Back() {
  SaveManager::Options().Save();
  GameplayMenuPage::Back();
}

void SettingsRootPage::OpenFeedback() {
  if (const auto form = FeedbackForm::Instance()) form->Open();
}

void ConfirmDialogPage::ShowQuestion(std::string_view text, Delegate<void()> onYes,
                                     Delegate<void()> onNo) {
  messageText->text = text;
  onConfirm_ = onYes;
  onCancel_ = onNo;
  Open();
}

void ConfirmDialogPage::Confirm() { Answer(onConfirm_); }
void ConfirmDialogPage::Back() { Answer(onCancel_); }

/// The answer may open the next page, so this one is closed by then.
void ConfirmDialogPage::Answer(const Delegate<void()>& answer) {
  const Delegate<void()> action = answer;
  onConfirm_ = onCancel_ = {};
  GameplayMenuPage::Back();
  if (action && action.IsAlive()) action();
}

void MessagePage::Show(std::string_view text) {
  messageText->text = text;
  Open();
}

void DifficultySelectPage::Choose(int index) {
  SaveManager::Instance()->profile.difficultyIndex = index;
  MainMenuController::Instance()->StartGame();
}

}  // namespace halvorn

/*
 * Gives a row of the settings its labels, its keys and its dimmed look, while the classes derived
 * from it do the changing. Start binds a click to Increase and a change of language to Refresh.
 * Update passes left and right on to Decrease and Increase, but only while the row is the page's
 * selected one. The arrow buttons call the same two methods on the option beside them.
 */
#include "halvorn/menus/options/OptionBase.h"

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

DESCRIBE(OptionBase, FIELDS(label, valueLabel),
         CALLS(ResetToDefault, Decrease, Increase, Reload, Refresh))
DESCRIBE(OptionArrowButton, FIELDS(increase))

void OptionBase::Start() {
  Localizer::LanguageChanged.AddListener(Bind<&OptionBase::Refresh>(this), {.alwaysActive = true});
  element_ = GetComponent<SelectableElement>();
  if (element_) element_->onClick.AddListener(Bind<&OptionBase::Increase>(this));
  if (label) return;
  const auto labels = GetComponentsInChildren<Label>(true);
  // The first label takes the name and the last the value. A single one takes both, as in
  // "Quality: High".
  if (!labels.empty()) label = labels.front();
  if (labels.size() > 1) valueLabel = labels.back();
}

void OptionBase::Update() {
  if (const auto row = GetComponent<CanvasGroup>()) {
    row->interactable = Counts();
    row->SetAlpha(row->interactable ? 1 : 0.4f);
  }
  const Ref<MenuPage> page = MenuPage::CurrentPage();
  if (!page || !element_ || page->selected != element_) return;
  using enum InputActionId;
  // Whoever holds two ways runs through the rows, and takes none of them along.
  const bool isWalking = InputManager::GetStep(NavigateUp) || InputManager::GetStep(NavigateDown);
  // A fresh press always counts. The repeats of a held key count only if GoesOn allows that
  // direction, so by default a row changes once per press.
  const auto isAsked = [&](InputActionId way, int direction) {
    return InputManager::GetWayDown(way) ||
           (!isWalking && GoesOn(direction) && InputManager::GetStep(way));
  };
  if (isAsked(NavigateLeft, -1)) Decrease();
  if (isAsked(NavigateRight, 1)) Increase();
}

void OptionBase::Show(std::string_view name, std::string_view value) {
  if (!label) return;
  const std::string translated = Localizer::Translate(name);
  label->text = valueLabel ? translated : Text(translated, ": ", value);
  if (valueLabel) valueLabel->text = value;
}

void OptionArrowButton::Start() {
  const auto option = transform->Parent()->GetComponentInChildren<OptionBase>();
  if (!option) return Log::Error("There is no option beside it to change", this);
  const auto button = GetComponent<Button>();
  // Whatever was bound before would otherwise run along with the step.
  button->onClick.RemoveAllListeners();
  if (increase)
    button->onClick.AddListener(Bind<&OptionBase::Increase>(option));
  else
    button->onClick.AddListener(Bind<&OptionBase::Decrease>(option));
}

}  // namespace halvorn

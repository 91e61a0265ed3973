#include "halvorn/menus/pages/MenuPage.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(MenuPage)
DESCRIBE(GameplayMenuPage)

Ref<MenuPage> MenuPage::CurrentPage() { return {}; }
bool MenuPage::IsAtRoot() { return !*current_; }
bool MenuPage::IsCurrent() const { return false; }
void MenuPage::Open() {
  previousPage = *current_;
  current_ = this;
}
void MenuPage::Hide() {}
void MenuPage::Close() { current_ = previousPage; }
void MenuPage::Back() {}
void MenuPage::ShowNow() {}
void MenuPage::SelectFirstActive() {}
void MenuPage::Select(Ref<SelectableElement>) {}
void MenuPage::SelectPrevious() {}
void MenuPage::SelectNext() {}
void MenuPage::Submit() {}
void MenuPage::HandleInput() {}
void MenuPage::HandleSubmit() {}
void MenuPage::EnableRaycasts() {}
void MenuPage::DisableRaycasts() {}
Ref<SelectableElement> MenuPage::FirstElement() const { return {}; }
Ref<SelectableElement> MenuPage::LastElement() const { return {}; }
RoutineHandle MenuPage::FadeGroup(Ref<Behaviour>, Ref<CanvasGroup>, float) { return {}; }
void MenuPage::Start() {}
void MenuPage::LateUpdate() {}

}  // namespace halvorn

#include "halvorn/menus/pages/MenuPage.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(MenuPage, CALLS(Open, Close))

void MenuPage::Open() {
  if (*current_ == this) return;
  if (*current_) (*current_)->gameObject->SetActive(false);
  previous_ = std::exchange(*current_, this);
  gameObject->SetActive(true);
}

void MenuPage::Close() {
  if (*current_ != this) return;
  gameObject->SetActive(false);
  *current_ = previous_;
  if (previous_) previous_->gameObject->SetActive(true);
}

}  // namespace halvorn

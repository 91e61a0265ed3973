#include "halvorn/hud/MenuPageSwitcher.h"

#include "engine/scene/Describe.h"

namespace halvorn {

void MenuPageSwitcher::Open() {}
void MenuPageSwitcher::Hide() {}
void MenuPageSwitcher::Close() {}
bool MenuPageSwitcher::IsCurrent(const MenuPageSwitcher&) { return false; }
void MenuPageSwitcher::Fade(float) {}
void PausePageSwitcher::Open() {}
void PausePageSwitcher::Close() {}

}  // namespace halvorn

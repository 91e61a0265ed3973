#include "halvorn/menus/pages/MenuScreenSet.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(MenuScreenSet)

void MenuScreenSet::BackCurrent() {}
void MenuScreenSet::SetMenuInputBlocking() {}
void MenuScreenSet::EffectsOn() {}
void MenuScreenSet::EffectsOff() {}

}  // namespace halvorn

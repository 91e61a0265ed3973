#include "halvorn/menus/options/DefaultsResetButton.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(DefaultsResetButton)

void DefaultsResetButton::ResetAll() {}
void DefaultsResetButton::Start() {}

}  // namespace halvorn

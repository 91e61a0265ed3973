/*
 * Takes the calls to enter, leave and show the screen, and does nothing.
 */
#include "halvorn/menus/base/PlayerDockStation.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(PlayerDockStation)

void PlayerDockStation::Enter(bool) {}
void PlayerDockStation::Exit() {}
void PlayerDockStation::SetScreenVisible(bool) {}

}  // namespace halvorn

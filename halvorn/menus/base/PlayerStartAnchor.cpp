/*
 * The seven calls return at once and touch neither player nor anchor; `TurnAround` alone is also
 * listed in the description.
 */
#include "halvorn/menus/base/PlayerStartAnchor.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(PlayerStartAnchor, CALLS(TurnAround))

void PlayerStartAnchor::HoldPlayer() {}
void PlayerStartAnchor::HoldPlayerForBuild() {}
void PlayerStartAnchor::TurnAround() {}
void PlayerStartAnchor::TurnBack() {}
void PlayerStartAnchor::Hide() {}
void PlayerStartAnchor::SetVisible() {}
void PlayerStartAnchor::ShowDockScreen() {}

}  // namespace halvorn

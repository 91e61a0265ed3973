/*
 * Describes the fields of FrontEndSettings by name for its asset.
 */
#include "halvorn/menus/FrontEndSettings.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(FrontEndSettings, FIELDS(showPlayerName, menuButtonBDefault, hudRootDefault, infoText))

}  // namespace halvorn

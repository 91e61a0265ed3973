#include "halvorn/hud/panels/HudPopup.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(HudPopup)

}  // namespace halvorn

#include "halvorn/hud/panels/HudValueBar.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(HudValueBar)

}  // namespace halvorn

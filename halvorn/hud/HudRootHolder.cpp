#include "halvorn/hud/HudRootHolder.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(HudRootHolder, FIELDS(root))

}  // namespace halvorn

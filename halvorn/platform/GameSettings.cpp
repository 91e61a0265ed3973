#include "halvorn/platform/GameSettings.h"

#include "engine/scene/Describe.h"

namespace halvorn {

RECORD(DebugSwitches, logPlayer)
DESCRIBE(GameSettings, FIELDS(poolingDisabled, debugSwitches))

}  // namespace halvorn

/*
 * Describes PlatformSettings to the engine, with steamAppId as its field.
 */
#include "halvorn/platform/PlatformSettings.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(PlatformSettings, FIELDS(steamAppId))

}  // namespace halvorn

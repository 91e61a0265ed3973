/*
 * Lists the fields by which PlatformSettings is described to the engine.
 */
#include "halvorn/platform/store/PlatformSettings.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(PlatformSettings, FIELDS(steamAppId, storePageUrl, infoPageUrl))

}  // namespace halvorn

/*
 * Only describes the registry; its templates live whole in the header.
 */
#include "halvorn/util/space/SpatialGridRegistry.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SpatialGridRegistry)

}  // namespace halvorn

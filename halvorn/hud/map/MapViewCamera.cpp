#include "halvorn/hud/map/MapViewCamera.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(MapViewCamera)

}  // namespace halvorn

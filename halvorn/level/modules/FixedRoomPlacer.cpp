#include "halvorn/level/modules/FixedRoomPlacer.h"

#include "engine/scene/Describe.h"
#include "halvorn/level/rooms/Room.h"

namespace halvorn {

DESCRIBE(FixedRoomPlacer, FIELDS(roomPrefab, eulerAngles, position))

void FixedRoomPlacer::Start() {}

}  // namespace halvorn

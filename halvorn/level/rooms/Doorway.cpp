#include "halvorn/level/rooms/Doorway.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(Doorway, FIELDS(forceDoor))

void Doorway::Connect() {}
void Doorway::PlaceDoorOrWall() {}
void Doorway::WallOff() {}

}  // namespace halvorn

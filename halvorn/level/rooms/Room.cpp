#include "halvorn/level/rooms/Room.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(Room, FIELDS(awakeObjects, exteriorObjects))

}  // namespace halvorn

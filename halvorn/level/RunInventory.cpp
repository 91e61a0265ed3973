#include "halvorn/level/RunInventory.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(RunInventory)

}  // namespace halvorn

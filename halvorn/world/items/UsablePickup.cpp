#include "halvorn/world/items/UsablePickup.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(UsablePickup)

}  // namespace halvorn

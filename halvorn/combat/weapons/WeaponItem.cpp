#include "halvorn/combat/weapons/WeaponItem.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(WeaponItem)

}  // namespace halvorn

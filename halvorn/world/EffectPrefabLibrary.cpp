/*
 * Lists the two prefabs and the drop height as asset fields.
 */
#include "halvorn/world/EffectPrefabLibrary.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(EffectPrefabLibrary, FIELDS(stunEffect, bonusDrop, bonusDropHeight))

}  // namespace halvorn

#include "halvorn/world/EffectPrefabLibrary.h"

#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"

namespace halvorn {

DESCRIBE(EffectPrefabLibrary, FIELDS(stunEffect, bonusDrop, bonusDropHeight))

}  // namespace halvorn

#include "halvorn/platform/content/ItemRegistry.h"

#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/run/StatModifierDefinition.h"
#include "halvorn/run/objectives/RunModifier.h"

namespace halvorn {

DESCRIBE(ItemRegistry, FIELDS(characters, weapons, statItems, modifierDefinitions, extraCharacters,
                              extraWeapons, extraStatItems, extraModifierDefinitions))

}  // namespace halvorn

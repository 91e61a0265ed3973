/*
 * Names statFlag as the described field of gadgets.
 */
#include "halvorn/run/StatModifierDefinition.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(StatModifierDefinition, FIELDS(statFlag))

}  // namespace halvorn

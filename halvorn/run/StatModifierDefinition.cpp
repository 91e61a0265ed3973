#include "halvorn/run/StatModifierDefinition.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(StatModifierDefinition)

}  // namespace halvorn

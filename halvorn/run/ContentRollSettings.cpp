/*
 * Tells the engine's description macros which fields the difficulty settings consist of.
 */
#include "halvorn/run/ContentRollSettings.h"

#include "engine/scene/Describe.h"

namespace halvorn {

RECORD(DifficultyLevel, name, damageFactor, rechargeFactor)
DESCRIBE(ContentRollSettings, FIELDS(difficulties))

}  // namespace halvorn

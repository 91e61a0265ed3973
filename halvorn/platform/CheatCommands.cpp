/*
 * Describes the console's class to the engine, listing no fields.
 */
#include "halvorn/platform/CheatCommands.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(CheatCommands)

}  // namespace halvorn

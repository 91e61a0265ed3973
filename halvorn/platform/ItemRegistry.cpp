/*
 * Tells the engine which character lists ItemRegistry has as fields.
 */
#include "halvorn/platform/ItemRegistry.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/ContentCatalog.h"

namespace halvorn {

DESCRIBE(ItemRegistry, FIELDS(characters, extraCharacters))

}  // namespace halvorn

#include "halvorn/platform/content/ItemRegistry.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/content/ContentCatalog.h"

namespace halvorn {

DESCRIBE(ItemRegistry, FIELDS(characters, extraCharacters))

}  // namespace halvorn

#include "halvorn/menus/pages/GridScreenBuilder.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(GridScreenBuilder)

}  // namespace halvorn

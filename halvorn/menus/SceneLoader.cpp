#include "halvorn/menus/SceneLoader.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SceneLoader)

}  // namespace halvorn

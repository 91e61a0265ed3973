#include "halvorn/level/LevelManager.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(LevelManager, FIELDS(holdPlayerDuringBuild, musicEvent))

}  // namespace halvorn

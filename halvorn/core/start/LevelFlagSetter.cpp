/*
 * Raises a flag on the level manager; nothing here lowers it again.
 */
#include "halvorn/core/start/LevelFlagSetter.h"

#include "engine/scene/Describe.h"
#include "halvorn/level/LevelManager.h"

namespace halvorn {

DESCRIBE(LevelFlagSetter, CALLS(SetHoldPlayerFlag))

void LevelFlagSetter::SetHoldPlayerFlag() {
  LevelManager::Instance()->holdPlayerDuringBuild = true;
}

}  // namespace halvorn

#include "halvorn/start/LevelFlagSetter.h"

#include "engine/scene/Describe.h"
#include "halvorn/run/LevelManager.h"

namespace halvorn {

DESCRIBE(LevelFlagSetter, CALLS(SetHoldPlayerFlag))

void LevelFlagSetter::SetHoldPlayerFlag() {
  LevelManager::Instance()->holdPlayerDuringBuild = true;
}

}  // namespace halvorn

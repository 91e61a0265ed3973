#include "halvorn/start/LevelFlagSetter.h"

#include "engine/scene/Describe.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(LevelFlagSetter, FIELDS(overridesActors, overridesLayout, layoutKind),
         CALLS(SetHoldPlayerFlag))

void LevelFlagSetter::SetHoldPlayerFlag() { LevelManager::Instance()->holdPlayer = true; }

}  // namespace halvorn

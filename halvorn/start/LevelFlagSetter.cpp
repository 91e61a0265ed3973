/*
 * Describes a scene's overrides for its level as fields, and SetHoldPlayerFlag as a call; that one
 * writes straight to the LevelManager, which has to exist by then.
 */
#include "halvorn/start/LevelFlagSetter.h"

#include "engine/scene/Describe.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(LevelFlagSetter,
         FIELDS(modules, items, overridesActors, actorListA, actorListB, actorListC,
                overridesLayout, layoutKind),
         CALLS(SetHoldPlayerFlag))

void LevelFlagSetter::SetHoldPlayerFlag() { LevelManager::Instance()->holdPlayer = true; }

}  // namespace halvorn

/*
 * Describes the spots of a level and their fields to the engine; AttachLink of an ActorSpawnPoint
 * ignores what it gets.
 */
#include "halvorn/world/spots/SpawnPoints.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SpatialGridTag, FIELDS(blocked, secondFlag))
DESCRIBE(ObjectSpawnPoint)
DESCRIBE(ItemSpawnPoint, FIELDS(excludesFlaggedItems, reserved))
DESCRIBE(ActorSpawnPoint, FIELDS(standardExcluded, special, attachesLink))
DESCRIBE(MountSpawnPoint)

void ActorSpawnPoint::AttachLink(Ref<GameObject>) {}

}  // namespace halvorn

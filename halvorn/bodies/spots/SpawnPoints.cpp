#include "halvorn/bodies/spots/SpawnPoints.h"

#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/world/movers/TransformFollower.h"

namespace halvorn {

DESCRIBE(SpatialGridTag, FIELDS(blocked, secondFlag))
DESCRIBE(ObjectSpawnPoint)
DESCRIBE(ItemSpawnPoint, FIELDS(excludesFlaggedItems, reserved))
DESCRIBE(ActorSpawnPoint, FIELDS(standardExcluded, special, attachesLink))
DESCRIBE(MountSpawnPoint)

void ActorSpawnPoint::AttachLink(Ref<GameObject> actor) {
  if (!attachesLink) return;
  const auto link = actor->AddComponent<TransformFollower>();
  link->target = transform;
  link->followInUpdate = false;
  link->followInLateUpdate = true;
}

}  // namespace halvorn

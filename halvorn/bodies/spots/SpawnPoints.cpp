/*
 * Describes the spots where things appear, draws them, and holds what two of them do when
 * something comes: an item spot clears away old remains, and an actor spot can tie the actor to
 * itself.
 */
#include "halvorn/bodies/spots/SpawnPoints.h"

#include "engine/graphics/Gizmos.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/world/movers/TransformFollower.h"

namespace halvorn {

DESCRIBE(SpatialGridTag, FIELDS(blocked, secondFlag))
DESCRIBE(ObjectSpawnPoint)
DESCRIBE(ItemSpawnPoint, FIELDS(excludesFlaggedItems, reserved))
DESCRIBE(ActorSpawnPoint, FIELDS(standardExcluded, special, attachesLink))
DESCRIBE(MountSpawnPoint)

void SpatialGridTag::OnDrawGizmos() {
  Gizmos::color = blocked ? Color::Red : Color::Green;
  Gizmos::matrix = transform->LocalToWorld();
  Gizmos::DrawLine(Vector3::Zero, Vector3::Up * 2);
  Gizmos::DrawLine(Vector3::Up, Vector3(0, 1, 1));
}

void ItemSpawnPoint::ClearRemains() {
  for (GameObject& object : Alive(remains)) Destroy(&object);
  remains.clear();
}

void ActorSpawnPoint::AttachLink(Ref<GameObject> actor) {
  if (!attachesLink) return;
  // The actor follows this spot's transform from now on, in LateUpdate and not in Update.
  const auto link = actor->AddComponent<TransformFollower>();
  link->target = transform;
  link->followInUpdate = false;
  link->followInLateUpdate = true;
}

}  // namespace halvorn

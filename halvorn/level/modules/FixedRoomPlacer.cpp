/*
 * Creates the level's single room at its set position and angles when the scene starts, prepares
 * its mesh colliders and sets the level manager's holdPlayer.
 */
#include "halvorn/level/modules/FixedRoomPlacer.h"

#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(FixedRoomPlacer, FIELDS(roomPrefab, eulerAngles, position, hostItem))

void FixedRoomPlacer::Start() {
  // Without a prefab of its own it needs hostItem to be set.
  if (!roomPrefab) roomPrefab = SharedHelpers::RandomElement(hostItem->hostModules);
  const auto room = Instantiate(roomPrefab, position, Quaternion::Euler(eulerAngles));
  MeshCollider::Prepare(*room->gameObject);
  LevelManager::Instance()->holdPlayer = true;
}

}  // namespace halvorn

/*
 * Puts a copy of the doorway marker at each connection point of the Room on the same object, once
 * for each request.
 */
#include "halvorn/level/rooms/DoorwayMarkerSpawner.h"

#include <utility>

#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/GameSettings.h"

namespace halvorn {

DESCRIBE(DoorwayMarkerSpawner, FIELDS(spawnRequested))

void DoorwayMarkerSpawner::Update() {
  const auto room = GetComponent<Room>();
  // The exchange stands first, so a request is used up even where there is no Room.
  if (!std::exchange(spawnRequested, false) || !room) return;
  for (const ConnectionPoint& point : room->ConnectionPoints()) {
    const auto marker = Instantiate(GameSettings::Instance()->doorwayMarker, transform);
    if (!marker) return;
    marker->transform->SetLocalPosition(point.localPosition);
    marker->transform->SetLocalRotation(point.localRotation);
  }
}

}  // namespace halvorn

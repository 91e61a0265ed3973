/*
 * Tells where an area lies and what is inside it. The tests for a place go through the virtual
 * Bounds, which a Room overrides, and RefreshBodies and FindContaining build on them. The box is
 * measured again only after the volume's transform has changed.
 */
#include "halvorn/level/rooms/RoomArea.h"

#include "engine/base/Log.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(RoomArea, FIELDS(volume, extraVolumes))

engine::Bounds RoomArea::Bounds() {
  if (!volume) return cachedBounds;  // nobody is in there
  // Asked for often, and rooms stand still.
  const std::uint32_t moved = volume->transform->ChangeCount();
  if (moved != boundsFrom_) cachedBounds = volume->WorldBounds();
  boundsFrom_ = moved;
  return cachedBounds;
}

void RoomArea::CacheBounds() {
  if (volume) {
    Bounds();
  } else {
    Log::Warning("This area has no volume", this);
  }
}

bool RoomArea::ContainsComponent(Ref<Component> component) {
  return component && ContainsTransform(component->transform);
}
bool RoomArea::ContainsGameObject(Ref<GameObject> object) {
  return ContainsTransform(object->transform);
}
/// Rooms meet in the middle of a door, where rounding may leave a gap between them.
bool RoomArea::ContainsTransform(Ref<Transform> place) {
  constexpr float kSeam = 0.001f;  // metres
  // A copy is widened, so cachedBounds keeps its size. A place on the seam may thus lie in two
  // rooms; FindContaining then returns the one that comes first in levelRooms.
  engine::Bounds bounds = Bounds();
  bounds.Expand(kSeam);
  return bounds.Contains(place->Position());
}

void RoomArea::RefreshBodies() {
  const auto level = LevelManager::Instance();
  if (!level) return;
  bodies.clear();
  for (StunnableBody& body : Alive(level->allBodies)) {
    // Bodies whose indicator anchor has an option are left out like the player's own, so a room
    // neither wakes them nor puts them to sleep.
    const bool isApart = body.indicatorAnchor && body.indicatorAnchor->option;
    if (!body.isPlayerBody && !isApart && ContainsComponent(&body)) bodies.push_back(&body);
  }
}

void RoomArea::MarkEntered() {
  // However often the player returns, an area counts once.
  if (entered) return;
  entered = true;
  if (const auto inventory = RunInventory::Instance()) inventory->CountRoomEntered();
}

Ref<RoomArea> RoomArea::FindContaining(Ref<Transform> place) {
  if (const auto anchor = PlayerStartAnchor::Instance(); anchor && anchor->ContainsTransform(place))
    return anchor;
  if (const auto level = LevelManager::Instance())
    for (Room& room : Alive(level->levelRooms))
      if (room.ContainsTransform(place)) return &room;
  return {};
}

}  // namespace halvorn

#include "halvorn/level/rooms/RoomArea.h"

#include "engine/base/Log.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace halvorn {

DESCRIBE(RoomArea, FIELDS(volume, extraVolumes))

engine::Bounds RoomArea::Bounds() { return cachedBounds = volume->WorldBounds(); }

void RoomArea::CacheBounds() {
  if (volume) {
    cachedBounds = volume->WorldBounds();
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
bool RoomArea::ContainsTransform(Ref<Transform> place) {
  return Bounds().Contains(place->Position());
}

void RoomArea::RefreshBodies() {}
void RoomArea::MarkEntered() {}
Ref<RoomArea> RoomArea::FindContaining(Ref<Transform>) { return {}; }

}  // namespace halvorn

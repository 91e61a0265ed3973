#include "halvorn/level/rooms/Room.h"

#include <algorithm>

#include "engine/graphics/Renderer.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

DESCRIBE(Room,
         FIELDS(moduleVolume, doorCells, tags, excluded, fixedRotation, minConnections,
                maxConnections, hostsFixedItems, awakeObjects, exteriorObjects, bakedRenderers))

void Room::Awake() {}

void Room::Activate(bool) { dormant = false; }
void Room::Deactivate(bool) { dormant = true; }

engine::Bounds Room::Bounds() {
  if (volume) return RoomArea::Bounds();
  return cachedBounds = {transform->Position(), ModuleVolume::Extent(moduleVolume.size)};
}

const std::vector<ConnectionPoint>& Room::ConnectionPoints() {
  if (doorCells.empty()) return moduleVolume.GetConnectionPoints();
  if (doorPoints_.empty()) doorPoints_ = moduleVolume.GetConnectionPoints(doorCells);
  return doorPoints_;
}

bool Room::CanTakeConnection() const {
  return maxConnections == 0 || static_cast<int>(connections.size()) < maxConnections;
}

bool Room::HasAnyTag(std::span<const std::string> texts) const {
  return std::any_of(texts.begin(), texts.end(), [&](const std::string& text) {
    return std::find(tags.begin(), tags.end(), text) != tags.end();
  });
}

float Room::FillRatio() const {
  return itemSpawnPointCount > 0 ? static_cast<float>(itemsPlaced) / itemSpawnPointCount : 0;
}

void Room::HideExteriorObjects() {
  for (GameObject& object : Alive(exteriorObjects)) object.SetActive(false);
}
void Room::ShowExteriorObjects() {
  for (GameObject& object : Alive(exteriorObjects)) object.SetActive(true);
}
void Room::TrimExteriorObjects() {}
void Room::ApplyPalette() {}
void Room::GroupFlashToggles() {}

}  // namespace halvorn

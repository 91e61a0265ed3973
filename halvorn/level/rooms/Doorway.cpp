/*
 * Decides what stands in one doorway of a room: a passage to another room, a way out or a wall.
 * Connect looks for a doorway of another room at the same place and has to run before
 * PlaceDoorOrWall, which settles what is left. Place creates the device and records it in door and
 * settled, which the later decisions of this and other doorways read.
 */
#include "halvorn/level/rooms/Doorway.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/devices/InteractableDevice.h"

namespace halvorn {

DESCRIBE(Doorway, FIELDS(forceDoor))

namespace {

void AddOnce(std::vector<Ref<Room>>& rooms, Ref<Room> room) {
  if (std::find(rooms.begin(), rooms.end(), room) == rooms.end()) rooms.push_back(room);
}

}  // namespace

// Takes the first doorway that fits, provided both rooms can still take a connection. Both rooms
// then list each other and the same passage.
void Doorway::Connect() {
  if (door || IsServed()) return;
  for (Doorway& other : Alive(LevelManager::Instance()->levelDoorways)) {
    if (other.room == room || other.door) continue;
    if (!room->CanTakeConnection() || !other.room->CanTakeConnection()) continue;
    if (!ModuleVolume::PointsCoincide(transform->Position(), other.transform->Position())) continue;

    AddOnce(room->neighbours, other.room);
    AddOnce(other.room->neighbours, room);
    const auto device =
        Place(GameSettings::Instance()->roomAssetA, InteractableDevice::Type::Passage);
    other.door = device;
    // Place has done this only for the doorway where the passage stands. The other one shares the
    // device, so its door, scenery and flags are set by hand.
    other.ApplyCellObjects(false);
    connected = other.connected = true;
    other.settled = true;
    device->rooms = {room, other.room};
    room->connections.push_back(device);
    other.room->connections.push_back(device);
    return;
  }
}

// A forced door skips all tests for being blocked. It is also handed to the device as its fixed
// state.
void Doorway::PlaceDoorOrWall() {
  if (settled) return;
  if (!forceDoor && IsBlocked()) {
    WallUp();
    return;
  }
  const auto device = Place(GameSettings::Instance()->roomAssetB, InteractableDevice::Type::WayOut);
  device->rooms = {room};
  device->fixedState = forceDoor;
  room->doors.push_back(device);
}

// Needs a doorway that already has a door; Place then puts the wall in its stead.
void Doorway::WallOff() {
  Destroy(door->gameObject);
  WallUp();
}

void Doorway::WallUp() {
  const auto wall = Place(GameSettings::Instance()->roomAssetC, InteractableDevice::Type::Wall);
  const auto renderer = wall->GetComponent<MeshRenderer>();
  if (room->walls && renderer) renderer->SetMaterial(room->walls);
}

// True if the room already has a passage or way out on the same side and column, at whatever row.
// An opening at row -1 thus rules out one right above it at row 1. A settled doorway always has a
// door, so it can be read here.
bool Doorway::IsServed() const {
  return std::any_of(room->doorways.begin(), room->doorways.end(), [&](const Ref<Doorway> other) {
    return other.Get() != this && other->settled &&
           other->door->deviceType != InteractableDevice::Type::Wall &&
           other->point.cell.SameSideAndColumn(point.cell);
  });
}

bool Doorway::IsBlocked() const {
  if (IsServed()) return true;
  // One way outside is enough, three for a large room.
  const std::size_t enough = room->moduleVolume.IsHuge() ? 3 : 1;
  return room->doors.size() >= enough || HasRoomAhead();
}

// Probes 3 metres in front of the doorway, in the middle and 4.3 metres to either side, so that a
// room only partly in the way is noticed.
bool Doorway::HasRoomAhead() const {
  const Vector3 ahead = transform->Position() + transform->Forward() * 3;
  constexpr float kHalfWidth = 4.3f;
  for (Room& other : Alive(LevelManager::Instance()->levelRooms))
    for (const float side : {-kHalfWidth, 0.f, kHalfWidth}) {
      const Vector3 at = ahead + transform->Right() * side;
      // The height is taken from the other room, so a difference in level does not hide it.
      const Vector3 inside{at.x, other.transform->Position().y, at.z};
      if (&other != room.Get() && other.Bounds().Contains(inside)) return true;
    }
  return false;
}

Ref<InteractableDevice> Doorway::Place(Ref<GameObject> prefab, int deviceType) {
  auto object = Instantiate(prefab, transform->Position(), transform->Rotation(), transform);
  if (!object) {  // what is missing leaves a hole, which counts as such a way
    object = GameObject::Create("Way", transform);
    // The object is inactive while the component is added, so that deviceType is set before the
    // device wakes.
    object->SetActive(false);
    object->AddComponent<InteractableDevice>()->deviceType = deviceType;
    object->SetActive(true);
  }
  door = object->GetComponent<InteractableDevice>();
  settled = true;
  ApplyCellObjects(deviceType == InteractableDevice::Type::Wall);
  return door;
}

// Walled shows the wall objects and hides the opening ones, and the reverse when open. A missing
// object is logged and the rest are still switched.
void Doorway::ApplyCellObjects(bool walled) {
  auto apply = [&](const std::vector<Ref<GameObject>>& objects, bool stay) {
    for (const Ref<GameObject> object : objects) {
      if (object)
        object->SetActive(stay);  // a way may still be walled off
      else
        Log::Error(Text("Scenery is missing at ", Name()), this);
    }
  };
  apply(point.cell.wallObjects, walled);
  apply(point.cell.openingObjects, !walled);
}

}  // namespace halvorn

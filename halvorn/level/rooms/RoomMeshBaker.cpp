#include "halvorn/level/rooms/RoomMeshBaker.h"

#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/CheatCommands.h"

namespace halvorn {

DESCRIBE(RoomMeshBaker, FIELDS(bakeOnStart, combineDisabled))
DESCRIBE(MeshBakeGroup, FIELDS(objects))

void RoomMeshBaker::Start() {
  if (bakeOnStart) BakeOwnChildren();
}

void RoomMeshBaker::BakeOwnChildren() {
  if (combineDisabled) return;
  handled_.clear();
  batch_.Clear();
  Collect(*transform, true);
  batch_.Bake(true, transform);
}

void RoomMeshBaker::BakeRooms(const std::vector<Ref<Room>>& rooms) {
  BakePalette(rooms);
  for (Room& room : Alive(rooms)) BakeRoom(room);
}

void RoomMeshBaker::BakePalette(const std::vector<Ref<Room>>& rooms) {
  handled_.clear();
  palette_.Clear();
  if (CheatCommands::meshCombiningDisabled) return;
  for (Room& room : Alive(rooms))
    for (Renderer& painted : Alive(room.bakedRenderers)) {
      palette_.AddRenderer(&painted);
      handled_.insert(painted.gameObject);
    }
  if (!handled_.empty()) palette_.Bake(true);
}

/// The objects that it switches first, so that the rest can go below the room itself. One mesh for
/// all rooms would be drawn whole wherever one looks.
void RoomMeshBaker::BakeRoom(Room& room) {
  if (combineDisabled || CheatCommands::meshCombiningDisabled) return;
  BakeBelow(room.exteriorObjects);
  BakeBelow(room.awakeObjects);
  batch_.Clear();
  Collect(*room.transform, true);
  batch_.Bake(true, room.transform);
}

/// Below the first of them, since they are switched together.
void RoomMeshBaker::BakeBelow(const std::vector<Ref<GameObject>>& objects) {
  batch_.Clear();
  Ref<Transform> holder;
  for (GameObject& object : Alive(objects)) {
    if (!holder) holder = object.transform;
    Collect(*object.transform, true);
    handled_.insert(&object);
  }
  if (holder) batch_.Bake(true, holder);
}

void RoomMeshBaker::Collect(const Transform& root, bool include) {
  for (const Transform* child : root.Children()) {
    GameObject& object = *child->gameObject;
    if (!object.activeSelf() || handled_.contains(&object)) continue;
    if (object.GetComponent<Rigidbody>()) continue;  // a platform, in a room where all is static
    const auto group = object.GetComponent<MeshBakeGroup>();
    const auto renderer = object.GetComponent<MeshRenderer>();
    if (include && !group && renderer && renderer->enabled() && object.isStatic)
      batch_.AddRenderer(renderer);
    if (group)
      for (GameObject& listed : Alive(group->objects))
        if (const auto part = listed.GetComponent<MeshRenderer>()) batch_.AddRenderer(part);
    Collect(*child, include && !group);
  }
}

}  // namespace halvorn

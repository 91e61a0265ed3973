#pragma once

#include <set>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/util/MeshBakeBatch.h"

namespace halvorn {

class Room;

/// Merges what never moves in the rooms of a level, once it stands. What is switched on and off
/// together stays together.
class RoomMeshBaker : public Behaviour {
 public:
  bool bakeOnStart = false;      ///< what is below this object
  bool combineDisabled = false;  ///< only what has the colours of the level is merged

  void BakeRooms(const std::vector<Ref<Room>>& rooms);
  // The same in parts, to be spread over frames: first the colours of all, then each room.
  void BakePalette(const std::vector<Ref<Room>>& rooms);
  void BakeRoom(Room& room);
  void BakeOwnChildren();

 protected:
  void Start() override;

 private:
  void Collect(const Transform& root, bool include);
  void BakeBelow(const std::vector<Ref<GameObject>>& objects);

  MeshBakeBatch batch_;
  VertexColourMeshBaker palette_;
  std::set<Ref<GameObject>> handled_;  ///< with all below them

  TYPE(RoomMeshBaker, Behaviour)
};

/// What is below it isn't merged, but the objects that it lists.
class MeshBakeGroup : public Behaviour {
 public:
  std::vector<Ref<GameObject>> objects;

  TYPE(MeshBakeGroup, Behaviour)
};

}  // namespace halvorn

#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class Room;

/// A spot in a room where something may appear when a level is built. Its subclasses say what.
class SpatialGridTag : public Behaviour {
 public:
  bool blocked = false;     ///< nothing may appear here
  bool secondFlag = false;  ///< also for actors that stand by items

  // Written while the level is built.
  int count = 0;    ///< things that have appeared here
  Ref<Room> owner;  ///< none for a spot outside all rooms

  bool IsFree() const { return count == 0 && !blocked; }
  /// An actor has appeared here.
  virtual void AttachLink(Ref<GameObject> /*actor*/) {}

 protected:
  void OnDrawGizmos() override;  ///< a post that points forwards; red if nothing may appear here

  TYPE(SpatialGridTag, Behaviour)
};

/// For keys, pickups and stands.
class ObjectSpawnPoint : public SpatialGridTag {
  TYPE(ObjectSpawnPoint, SpatialGridTag)
};

/// For world items.
class ItemSpawnPoint : public SpatialGridTag {
 public:
  bool excludesFlaggedItems = false;  ///< not for items with avoidsFlaggedSpots
  bool reserved = false;              ///< only for items with mayUseReservedSpots

  /// What is left here of an item that was collected, such as its foot.
  std::vector<Ref<GameObject>> remains;
  /// Another one comes, or the same again. It would stand in them.
  void ClearRemains();

  TYPE(ItemSpawnPoint, SpatialGridTag)
};

/// For machines on the ground or in the air.
class ActorSpawnPoint : public SpatialGridTag {
 public:
  bool standardExcluded = false;  ///< not for everybody
  bool special = false;           ///< only for actors that ask for such spots
  bool attachesLink = false;      ///< the actor stays tied to this spot

  void AttachLink(Ref<GameObject> actor) override;

  TYPE(ActorSpawnPoint, SpatialGridTag)
};

/// For machines on walls and ceilings; its forward axis points into the room.
class MountSpawnPoint : public SpatialGridTag {
 public:
  static constexpr float probeDistance = 22;  ///< metres before it that have to be free

  TYPE(MountSpawnPoint, SpatialGridTag)
};

}  // namespace halvorn

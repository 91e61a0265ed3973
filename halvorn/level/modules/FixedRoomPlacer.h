#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class Room;
class WorldItem;

/// Placed in a scene whose level is one room at a fixed place.
class FixedRoomPlacer : public SingletonBehaviour<FixedRoomPlacer> {
 public:
  Ref<Room> roomPrefab;  ///< none takes one of the item's
  Vector3 eulerAngles;   ///< degrees
  Vector3 position;
  Ref<WorldItem> hostItem;  ///< what the level is about

  static bool Exists() { return bool(Instance()); }

 protected:
  void Start() override;

  TYPE(FixedRoomPlacer, SingletonBehaviour<FixedRoomPlacer>)
};

}  // namespace halvorn

#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/level/modules/ModuleVolume.h"

namespace halvorn {

class InteractableDevice;
class Room;

/// A place in a room's wall where there may be a way on. Once the rooms of a level stand, it gets a
/// door to the next room, a door outside, or a piece of wall.
class Doorway : public Behaviour {
 public:
  ConnectionPoint point;
  Ref<Room> room;
  bool connected = false;        ///< leads to another room
  bool settled = false;          ///< has its door or its piece of wall
  Ref<InteractableDevice> door;  ///< either of them
  bool forceDoor = false;        ///< never a piece of wall

  /// Looks for a way on of another room at the same place and puts a door between them.
  void Connect();
  /// A door outside, or a piece of wall where it would be of no use.
  void PlaceDoorOrWall();
  /// Puts a piece of wall in place of its door.
  void WallOff();
  bool HasRoomAhead() const;  ///< another one than its own, at least before a part of it

 private:
  void WallUp();
  void ApplyCellObjects(bool walled);
  bool IsServed() const;   ///< another way lies right above or below it
  bool IsBlocked() const;  ///< nobody needs a way outside here
  Ref<InteractableDevice> Place(Ref<GameObject> prefab, int deviceType);

  TYPE(Doorway, Behaviour)
};

}  // namespace halvorn

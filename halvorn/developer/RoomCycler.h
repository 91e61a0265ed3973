#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class Room;

/// What of a room is switched off.
enum class RoomCycleHideMode {
  None,
  HiddenObjects,  ///< what is only seen from outside
  SleepObjects,   ///< what sleeps while the player is elsewhere
};

/// Shows one room after the other, to look through them.
class RoomCycler : public Behaviour {
 public:
  std::vector<Ref<Room>> roomPrefabs;  ///< none for all that there are
  RoomCycleHideMode hideMode = RoomCycleHideMode::None;
  float interval = 1;  ///< seconds of real time

 protected:
  void Start() override;
  void Update() override;

 private:
  int index_ = 0;  ///< of the next room
  double nextTime_ = 0;
  Ref<Room> current_;

  TYPE(RoomCycler, Behaviour)
};

}  // namespace halvorn

#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A piece of a level that the player can be in.
class Room : public Behaviour {
 public:
  std::vector<Ref<GameObject>> awakeObjects;     ///< only there while the room is awake
  std::vector<Ref<GameObject>> exteriorObjects;  ///< only there while the player is in no room

 private:
  TYPE(Room, Behaviour)
};

}  // namespace halvorn

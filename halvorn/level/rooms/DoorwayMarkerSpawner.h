#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Beside a Room: marks where its ways on are, for whoever builds it. ShowDoorways in the
/// developer's console puts one on the room that he is in.
class DoorwayMarkerSpawner : public Behaviour {
 public:
  bool spawnRequested = false;  ///< the next frame does it

 protected:
  void Update() override;

 private:
  TYPE(DoorwayMarkerSpawner, Behaviour)
};

}  // namespace halvorn

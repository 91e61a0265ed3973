#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Takes the player to where it appears, once.
class PlayerArrivalPoint : public Behaviour {
 protected:
  void Start() override;

  TYPE(PlayerArrivalPoint, Behaviour)
};

/// Takes the player to any door of the level that isn't sealed, once.
class RandomDeviceTeleporter : public Behaviour {
 public:
  std::string arrivalSound;  ///< of itself, also when there is no door

 protected:
  void Start() override;

  TYPE(RandomDeviceTeleporter, Behaviour)
};

}  // namespace halvorn

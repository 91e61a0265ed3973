#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Turns towards the player's chest while he is near.
class PlayerFacingTurner : public Behaviour {
 public:
  float range = 0;     ///< metres
  float turnRate = 0;  ///< part of the turn that it makes up a second

 protected:
  void Update() override;

  TYPE(PlayerFacingTurner, Behaviour)
};

}  // namespace halvorn

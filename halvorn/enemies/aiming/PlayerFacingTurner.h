#pragma once

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Turns towards the player while he is near.
class PlayerFacingTurner : public Behaviour {
 public:
  float range = 0;     ///< metres
  float turnRate = 0;  ///< part of the turn that it makes up a second

  Vector3 ToPlayer() const { return toPlayer_; }

 protected:
  void FixedUpdate() override;

 private:
  Vector3 toPlayer_;  ///< in the last step

  TYPE(PlayerFacingTurner, Behaviour)
};

}  // namespace halvorn

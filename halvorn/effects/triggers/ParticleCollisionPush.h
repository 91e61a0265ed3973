#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// What its particles hit is pushed, and sounds.
class ParticleCollisionPush : public Behaviour {
 public:
  float force = 50;  ///< newtons, for one step of physics

 protected:
  void OnParticleCollision(GameObject& other) override;

  TYPE(ParticleCollisionPush, Behaviour)
};

}  // namespace halvorn

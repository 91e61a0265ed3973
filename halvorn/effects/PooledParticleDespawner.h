#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class ParticleSystem;
}

namespace halvorn {

/// Hands an effect back to the pool when the last of its particles, children's included, is gone.
class PooledParticleDespawner : public Behaviour {
 protected:
  void Awake() override;
  void Update() override;

 private:
  Ref<ParticleSystem> particles_;

  TYPE(PooledParticleDespawner, Behaviour)
};

}  // namespace halvorn

#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class ParticleSystem;
}

namespace halvorn {

/// Ends an effect when the last of its particles is gone: back to its pool, if it came from one.
class PooledParticleDespawner : public Behaviour {
 protected:
  void Awake() override;
  void Update() override;

 private:
  std::vector<Ref<ParticleSystem>> particles_;  ///< on its object and below

  TYPE(PooledParticleDespawner, Behaviour)
};

}  // namespace halvorn

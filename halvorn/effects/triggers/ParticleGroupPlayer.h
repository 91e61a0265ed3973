#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/util/pools/PooledObject.h"

namespace engine {
class ParticleSystem;
}

namespace halvorn {

/// Lets all particles of its object and those below begin together, a frame after it: by then
/// whoever made them has put them in their place.
class ParticleGroupPlayer : public Behaviour, public PoolHooks {
 protected:
  void Start() override;
  void OnSpawned() override { StartAgain(); }

 private:
  Routine ResumeRoutine();

  std::vector<Ref<ParticleSystem>> systems_;

  TYPE(ParticleGroupPlayer, Behaviour)
};

}  // namespace halvorn

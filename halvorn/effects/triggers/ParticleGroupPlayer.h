#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class ParticleSystem;
}

namespace halvorn {

/// Lets all particles of its object and those below begin together, a frame after it: by then
/// whoever made them has put them in their place.
class ParticleGroupPlayer : public Behaviour {
 protected:
  void Start() override;

 private:
  Routine ResumeRoutine();

  std::vector<Ref<ParticleSystem>> systems_;

  TYPE(ParticleGroupPlayer, Behaviour)
};

}  // namespace halvorn

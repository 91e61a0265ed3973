#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Ends its object when the last of its particles, children's included, is gone.
class ParticleAutoDisposer : public Behaviour {
 public:
  bool deactivateInsteadOfDestroy = false;

 protected:
  void Update() override;

 private:
  TYPE(ParticleAutoDisposer, Behaviour)
};

}  // namespace halvorn

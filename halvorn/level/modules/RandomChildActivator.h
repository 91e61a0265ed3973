#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Leaves one of its children active, picked at random.
class RandomChildActivator : public Behaviour {
 protected:
  void Awake() override;

  TYPE(RandomChildActivator, Behaviour)
};

}  // namespace halvorn

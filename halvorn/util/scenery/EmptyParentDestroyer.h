#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Ends its object when the last one below it is gone.
class EmptyParentDestroyer : public Behaviour {
 protected:
  void Update() override;

 private:
  TYPE(EmptyParentDestroyer, Behaviour)
};

}  // namespace halvorn

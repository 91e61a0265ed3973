#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Its object is gone after a while.
class TimedSelfDestroy : public Behaviour {
 public:
  float delay = 0;  ///< seconds

 protected:
  void Start() override { Destroy(Ref<Object>(gameObject), delay); }

  TYPE(TimedSelfDestroy, Behaviour)
};

}  // namespace halvorn

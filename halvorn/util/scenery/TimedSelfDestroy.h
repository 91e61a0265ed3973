#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Its object is gone after a while: back in its pool, or destroyed if it came from none.
class TimedSelfDestroy : public Behaviour {
 public:
  float delay = 0;                ///< seconds from when it is switched on
  bool onlyWhenDetached = false;  ///< they don't pass while it hangs on something

 protected:
  void OnEnable() override { elapsed_ = 0; }
  void Update() override;

 private:
  float elapsed_ = 0;

  TYPE(TimedSelfDestroy, Behaviour)
};

}  // namespace halvorn

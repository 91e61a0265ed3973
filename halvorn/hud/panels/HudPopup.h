#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Names a great enemy and shows what is left of it.
class HudPopup : public Behaviour {
 public:
  void RestartTimer() {}

  TYPE(HudPopup, Behaviour)
};

}  // namespace halvorn

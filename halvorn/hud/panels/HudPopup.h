#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class WorldItem;

/// Names a great enemy, or an item that is being broken, and shows what is left of it.
class HudPopup : public Behaviour {
 public:
  void ShowTextured(Ref<WorldItem> /*item*/) {}
  void RestartTimer() {}

  TYPE(HudPopup, Behaviour)
};

}  // namespace halvorn

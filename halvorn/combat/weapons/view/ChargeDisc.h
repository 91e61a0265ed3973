#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Renderer;
}

namespace halvorn {

class ItemViewModel;

/// The bright disc on what the player holds: its charge. It sinks like the sun, and turns round
/// once when it has risen again.
class ChargeDisc : public Behaviour {
 public:
  float sinkSpeed = 14;   ///< share of the way that is left, per second
  float turnTime = 0.35;  ///< seconds

 protected:
  void Start() override;
  void LateUpdate() override;

 private:
  Ref<ItemViewModel> model_;
  Ref<Renderer> face_;
  Quaternion rest_;
  float shown_ = 1;
  bool wasSpent_ = false;
  float turnLeft_ = 0;  ///< seconds

  TYPE(ChargeDisc, Behaviour)
};

}  // namespace halvorn

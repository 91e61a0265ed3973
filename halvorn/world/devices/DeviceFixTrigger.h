#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class InteractableDevice;

/// A way that the player has come through is not sealed behind him any more.
class DeviceFixTrigger : public Behaviour {
 public:
  Ref<InteractableDevice> device;

 protected:
  void OnTriggerEnter(Collider& other) override;

  TYPE(DeviceFixTrigger, Behaviour)
};

}  // namespace halvorn

#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Seals a part of the level's devices, once it stands.
class DeviceStateAllocator : public Behaviour {
 public:
  static void AssignDeviceStates();

 protected:
  void Start() override;
  void Update() override;

 private:
  TYPE(DeviceStateAllocator, Behaviour)
};

}  // namespace halvorn

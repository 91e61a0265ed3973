#include "halvorn/world/devices/DeviceFixTrigger.h"

#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/world/devices/InteractableDevice.h"

namespace halvorn {

DESCRIBE(DeviceFixTrigger, FIELDS(device))

void DeviceFixTrigger::OnTriggerEnter(Collider& other) {
  if (device && other.gameObject->layer == Layer::Player && !device->IsSpent())
    device->fixedState = true;
}

}  // namespace halvorn

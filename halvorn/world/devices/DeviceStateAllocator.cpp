#include "halvorn/world/devices/DeviceStateAllocator.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(DeviceStateAllocator)

void DeviceStateAllocator::Start() {}
void DeviceStateAllocator::Update() {}
void DeviceStateAllocator::AssignDeviceStates() {}

}  // namespace halvorn
